// What the operating system does for us: its folders, its file manager, its default programs.
import { execFileSync, spawn } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { homedir, userInfo } from 'node:os';
import { dirname, join, resolve } from 'node:path';

const { env, platform } = process;

/** Where the program keeps what belongs to it and not to the user. */
export function userDataDir(): string {
  if (env.KELDERON_PROFILE) return resolve(env.KELDERON_PROFILE);
  if (platform === 'win32') return join(env.APPDATA || join(homedir(), 'AppData/Roaming'), 'Kelderon');
  if (platform === 'darwin') return join(homedir(), 'Library/Application Support/Kelderon');
  return join(env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'Kelderon');
}

export const documentsDir = (): string => userFolder('Documents', 'Personal', 'DOCUMENTS');
export const downloadsDir = (): string =>
  userFolder('Downloads', '{374DE290-123F-4565-9164-39C4925E467B}', 'DOWNLOAD');

/** People move their folders, on Windows often to a drive or the cloud. */
function userFolder(name: string, onWindows: string, onLinux: string): string {
  const usual = join(homedir(), name);
  try {
    if (platform === 'win32') {
      const key = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders';
      const answer = execFileSync('reg', ['query', key, '/v', onWindows], { encoding: 'utf8' });
      const value = /REG_\w+\s+(.+)/.exec(answer)?.[1].trim();
      return value?.replace(/%([^%]+)%/g, (_, name) => env[name] ?? '') || usual;
    }
    if (platform === 'linux') {
      const list = join(env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'user-dirs.dirs');
      const value = new RegExp(`^XDG_${onLinux}_DIR="(.+)"`, 'm').exec(readFileSync(list, 'utf8'))?.[1];
      return value?.replace(/^\$HOME/, homedir()) ?? usual;
    }
  } catch {
    return usual;
  }
  return usual;
}

export function userName(): string {
  try {
    return userInfo().username;
  } catch {
    return '';
  }
}

export const hasDisplay = () => platform !== 'linux' || !!(env.DISPLAY || env.WAYLAND_DISPLAY);

/** Resolves once the system has taken the order; rejects when it has no program for it. */
function order(program: string, args: string[]): Promise<void> {
  return new Promise((done, failed) => {
    const child = spawn(program, args, { stdio: 'ignore', detached: true });
    child.on('error', failed);
    // Explorer answers 1 when all went well.
    child.on('exit', code =>
      code && platform !== 'win32' ? failed(new Error(`${program}: ${code}`)) : done(),
    );
    child.unref();
  });
}

const OPENER = { win32: 'explorer', darwin: 'open' }[platform as string] ?? 'xdg-open';

/** Opens a file with the system's default program for it. */
export const openPath = (path: string) => order(OPENER, [resolve(path)]);

/** Opens an outside link in the user's own browser. */
export function openAddress(address: string) {
  if (!/^(https?|mailto):/i.test(address)) return;
  order(OPENER, [address]).catch(error => console.error(`${address} could not be opened:`, error.message));
}

/** Shows a file in the system's file manager, selected where the manager can do that. */
export async function showItem(path: string) {
  path = resolve(path);
  if (platform === 'win32') return order('explorer', [`/select,${path}`]);
  if (platform === 'darwin') return order('open', ['-R', path]);
  const uri = `array:string:file://${encodeURI(path).replace(/[?#,]/g, encodeURIComponent)}`;
  const call = ['--session', '--print-reply', '--dest=org.freedesktop.FileManager1', '--type=method_call'];
  const target = ['/org/freedesktop/FileManager1', 'org.freedesktop.FileManager1.ShowItems'];
  return order('dbus-send', [...call, ...target, uri, 'string:']).catch(() =>
    order(OPENER, [existsSync(path) ? dirname(path) : path]),
  );
}
