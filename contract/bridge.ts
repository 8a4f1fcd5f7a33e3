// Everything that a page and the host say to each other. `Requests` names each channel with what
// the page sends and what the host answers; `OneWay` and `Pushes` have no answer. `HostBridge` is
// what the page finds as the global `kelderonHost`.

export interface FileFilter {
  name: string;
  extensions: string[];
}
export interface OpenedFile {
  path: string;
  text: string;
}
export interface FileEntry {
  name: string;
  path: string;
  mtime: number;
  thumb: string | null;
}
export interface DirListing {
  dirs: string[];
  files: FileEntry[];
}
export interface SaveOptions {
  defaultName?: string;
  data: string | Uint8Array;
  filters?: FileFilter[];
  path?: string | null;
}
export interface ErrorReport {
  time?: string;
  kind: string;
  message: string;
  stack?: string;
  [context: string]: any;
}
export interface UiZoomState {
  factor: number;
  auto: number;
  screen: number;
  scale: number;
}
export interface ApiCallMessage {
  id: number | string;
  kind: string;
  payload: any;
}
export interface ApiCallReply {
  id: number | string;
  result?: any;
  error?: string | null;
}
export type Guide = { ok: true; path: string; shown?: true } | { ok: false; error: string };

/** Channel: [what the page sends, what the host answers]. */
export interface Requests {
  'save-file': [SaveOptions, string | null];
  'open-file': [{ filters?: FileFilter[] }, OpenedFile | null];
  'take-open-file': [null, OpenedFile | null];
  'read-errors': [null, { file: string; entries: ErrorReport[] }];
  'clear-errors': [null, true];
  'show-errors': [null, true];
  'open-guide': [{ open?: boolean } | null, Guide];
  'open-window': [{ path: string | null }, true];
  'read-text': [string, string];
  'open-binary': [
    { filters?: FileFilter[] },
    { path: string; base64: string; size: number } | { path: string; error: string } | null,
  ];
  'read-binary': [string, string];
  'project-root': [null, string];
  'home-dir': [null, string];
  'link-dir': [null, string];
  'list-dir': [string, DirListing];
  'file-info': [string, FileEntry | null];
  'make-dir': [string, string];
  'pick-dir': [null, string | null];
  'copy-in': [{ dir: string }, string | null];
  'show-item': [string, null];
  relaunch: [null, { error: string } | null];
  'ui-zoom': ['auto' | number | null, UiZoomState | null];
  capture: [null, Uint8Array];
}

export interface OneWay {
  'report-error': ErrorReport;
  'api-reply': ApiCallReply;
  'renderer-ready': null;
}

export interface Pushes {
  'api-call': ApiCallMessage;
  'win-resize': { w: number; h: number };
  'open-file': OpenedFile;
}

export interface HostBridge {
  readonly portable: boolean;
  readonly osUser: string;
  saveFile(options: SaveOptions): Promise<string | null>;
  openFile(options?: { filters?: FileFilter[] }): Promise<OpenedFile | null>;
  takeOpenFile(): Promise<OpenedFile | null>;
  reportError(report: ErrorReport): void;
  readErrors(): Promise<{ file: string; entries: ErrorReport[] }>;
  clearErrors(): Promise<true>;
  showErrors(): Promise<true>;
  openGuide(options?: { open?: boolean }): Promise<Guide>;
  openWindow(path?: string | null): Promise<true>;
  readText(path: string): Promise<string>;
  openBinary(options?: { filters?: FileFilter[] }): Promise<Requests['open-binary'][1]>;
  readBinary(path: string): Promise<string>;
  projectRoot(): Promise<string>;
  homeDir(): Promise<string>;
  linkDir(): Promise<string>;
  listDir(folder: string): Promise<DirListing>;
  fileInfo(path: string): Promise<FileEntry | null>;
  makeDir(folder: string): Promise<string>;
  pickDir(): Promise<string | null>;
  copyIn(options: { dir: string }): Promise<string | null>;
  showItem(path: string): Promise<null>;
  relaunch(): Promise<{ error: string } | null>;
  uiZoom(value?: 'auto' | number | null): Promise<UiZoomState | null>;
  capture(): Promise<Uint8Array>;
  onApiCall(fn: (call: ApiCallMessage) => void): void;
  apiReply(reply: ApiCallReply): void;
  onOpenFile(fn: (file: OpenedFile) => void): void;
  onResize(fn: (size: { w: number; h: number }) => void): void;
}

declare global {
  var kelderonHost: HostBridge | undefined;
}
