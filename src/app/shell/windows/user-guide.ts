import { choose, toast } from '../../../ui/messages';

export async function openUserGuide(): Promise<void> {
  const host = globalThis.kelderonHost;
  if (!host?.openGuide) return toast('The User Guide opens from the Kelderon desktop app');
  const answer = await host
    .openGuide()
    .catch((error: Error) => ({ ok: false as const, error: error.message }));
  if (!answer?.ok) toast(`Could not open the User Guide${answer?.error ? `: ${answer.error}` : ''}`, 'err');
  else if (answer.shown)
    await choose(
      'USER GUIDE',
      `There is no program for PDF files here. The guide lies at ${answer.path}`,
      'OK',
    );
  else toast(`User Guide opened · saved as ${answer.path}`);
}
