/** Of the main window when it opens. */
export const SHELL_SIZE = { width: 1360, height: 900 }
