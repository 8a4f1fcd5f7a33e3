import { fileName } from '../base/file-names';

/** Some reasons speak of the folder, or of the drawing, alone; a script may be at its tenth file. */
export async function fileNamed<T>(path: unknown, work: () => T): Promise<Awaited<T>> {
  try {
    return await work();
  } catch (error) {
    if (typeof path !== 'string' || !(error instanceof Error) || error.message.includes(fileName(path)))
      throw error;
    throw Object.assign(new Error(`${path}: ${error.message}`, { cause: error }), { name: error.name });
  }
}
