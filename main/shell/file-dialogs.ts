// Dialogs that begin where the user was last: one folder is remembered for the whole program, until it ends.

import { dirname, join } from 'node:path'
import type { AppWindow, Dialogs, OpenDialogOptions, SaveDialogOptions } from '../../runtime/types'

export class FileDialogs {
  private lastFolder?: string

  constructor(private readonly dialogs: Dialogs) {}

  async showOpenDialogWithMemory(
    window: AppWindow | undefined,
    options: OpenDialogOptions,
    fallbackFolder?: string,
  ): Promise<readonly string[]> {
    const paths = await this.dialogs.open(window, this.withRememberedDirectory(options, fallbackFolder))
    if (paths[0]) this.lastFolder = options.picksFolder ? paths[0] : dirname(paths[0])
    return paths
  }

  async showSaveDialogWithMemory(
    window: AppWindow | undefined,
    options: SaveDialogOptions,
    fallbackFolder?: string,
  ): Promise<string | undefined> {
    const path = await this.dialogs.save(window, this.withRememberedDirectory(options, fallbackFolder))
    if (path) this.lastFolder = dirname(path)
    return path
  }

  /** A start path with a folder in it is the caller's own choice. */
  private withRememberedDirectory<Options extends { startPath?: string }>(options: Options, fallbackFolder?: string): Options {
    const folder = this.lastFolder ?? fallbackFolder
    const { startPath } = options
    if (!folder || (startPath && dirname(startPath) !== '.')) return options
    return { ...options, startPath: startPath ? join(folder, startPath) : folder }
  }
}
