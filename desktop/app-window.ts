/** The application's one window. Electron draws it, or a browser that is installed anyway. */

export interface AppWindow {
  /** Brings the window to the front, also from the task bar. */
  raise(): void;
  close(): void;
  readonly closed: Promise<void>;
}

/** The page stands in a frame of its own; this is the document around it. */
export const WINDOW_PATH = '/desktop/window.html';
