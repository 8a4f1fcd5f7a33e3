import { notes, toast } from '../../ui/messages';
import { DamagedFile, showDamage } from './design-file/losses';

/** For what the user started: shows why it failed, unless the work has said so. Undefined after a failure. */
export async function orSay<T>(work: Promise<T>, before = ''): Promise<T | undefined> {
  const said = notes.length;
  try {
    return await work;
  } catch (error) {
    if (error instanceof DamagedFile) {
      showDamage(error.message);
      return undefined;
    }
    const text = before + (error instanceof Error ? error.message : error);
    if (!notes.slice(said).includes(text)) toast(text, 'err');
    return undefined;
  }
}
