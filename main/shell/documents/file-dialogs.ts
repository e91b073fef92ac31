// Dialogs that begin where the user was last: one folder is remembered for the whole program, until it ends. And the kinds of files
// that can be picked in them.

import { dirname, join } from 'node:path'
import type { EditorModule } from '../../../common'
import type { AppWindow, Dialogs, FileFilter, OpenDialogOptions, SaveDialogOptions } from '../../../runtime/types'
import { DOCUMENT_KINDS } from '../channels'
import { tm, type TextKey } from '../texts'

/** Two older kinds are offered as well; who picks one is told that it cannot be opened. */
const OFFERED: readonly { name: TextKey; kind: EditorModule; older: readonly string[] }[] = [
  { name: 'filterWord', kind: 'docs', older: ['doc'] },
  { name: 'filterExcel', kind: 'sheets', older: [] },
  { name: 'filterPpt', kind: 'slides', older: ['ppt'] },
  { name: 'filterPdf', kind: 'pdf', older: [] },
  { name: 'filterMarkdown', kind: 'markdown', older: [] },
]

export class FileDialogs {
  #lastFolder?: string

  constructor(private readonly dialogs: Dialogs) {}

  async showOpenDialogWithMemory(
    window: AppWindow | undefined,
    options: OpenDialogOptions,
    fallbackFolder?: string,
  ): Promise<readonly string[]> {
    const paths = await this.dialogs.open(window, this.#withRememberedDirectory(options, fallbackFolder))
    if (paths[0]) this.#lastFolder = options.picksFolder ? paths[0] : dirname(paths[0])
    return paths
  }

  async showSaveDialogWithMemory(window: AppWindow | undefined, options: SaveDialogOptions): Promise<string | undefined> {
    const path = await this.dialogs.save(window, this.#withRememberedDirectory(options))
    if (path) this.#lastFolder = dirname(path)
    return path
  }

  /** Chosen in the last dialog of this run. */
  get lastFolder(): string | undefined {
    return this.#lastFolder
  }

  /** A start path with a folder in it is the caller's own choice. */
  #withRememberedDirectory<Options extends { startPath?: string }>(options: Options, fallbackFolder?: string): Options {
    const folder = this.#lastFolder ?? fallbackFolder
    const { startPath } = options
    if (!folder || (startPath && dirname(startPath) !== '.')) return options
    return { ...options, startPath: startPath ? join(folder, startPath) : folder }
  }
}

/** One filter for all documents, then one for each kind. */
export function openFilters(): [FileFilter, ...FileFilter[]] {
  const filters = OFFERED.map(({ name, kind, older }) => ({ name: tm(name), extensions: [...extensionsOf(kind), ...older] }))
  return [{ name: tm('filterSupported'), extensions: filters.flatMap(({ extensions }) => extensions) }, ...filters]
}

function extensionsOf(kind: EditorModule): string[] {
  return [...DOCUMENT_KINDS].flatMap(([extension, editor]) => (editor === kind ? [extension] : []))
}
