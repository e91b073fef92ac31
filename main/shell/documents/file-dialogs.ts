// Dialogs that begin where the user was last: one folder is remembered for the whole program, until it ends. And the kinds of files
// that can be picked in them.

import { dirname, join, sep } from 'node:path'
import type { EditorModule } from '../../../common'
import type { AppWindow, FileFilter, OpenDialogOptions, Page, Runtime, SaveDialogOptions } from '../../../runtime/types'
import { DOCUMENT_KINDS } from '../channels'
import type { ShellFileDialogs } from '../editor-host'
import { tm, type TextKey } from '../texts'
import type { UserSettings } from '../user-settings'

/** Two older kinds are offered as well; who picks one is told that it cannot be opened. */
const OFFERED: readonly { name: TextKey; kind: EditorModule; older: readonly string[] }[] = [
  { name: 'filterWord', kind: 'docs', older: ['doc'] },
  { name: 'filterExcel', kind: 'sheets', older: [] },
  { name: 'filterPpt', kind: 'slides', older: ['ppt'] },
  { name: 'filterPdf', kind: 'pdf', older: [] },
  { name: 'filterMarkdown', kind: 'markdown', older: [] },
]

/** "saved": whoever closed the document that stands there has saved it first, so it is not to be replaced. */
export type Room = 'free' | 'kept' | 'saved'

/** "made": opened as soon as it is there. */
export type Saved = 'document' | 'made'

interface Surroundings {
  runtime: Runtime
  settings: UserSettings
  window: () => AppWindow | undefined
  /** The file that a page shows. */
  fileOf: (page: Page) => string | undefined
  makeRoom: (path: string, page: Page, what: Saved) => Promise<Room>
}

export class FileDialogs implements ShellFileDialogs {
  #lastFolder?: string

  constructor(private readonly shell: Surroundings) {}

  async open(options: OpenDialogOptions, fallbackFolder?: string): Promise<readonly string[]> {
    const { runtime, window } = this.shell
    const paths = await runtime.dialogs.open(window(), startingIn(options, this.#lastFolder ?? fallbackFolder))
    if (paths[0]) this.#lastFolder = options.picksFolder ? paths[0] : dirname(paths[0])
    return paths
  }

  async save(options: SaveDialogOptions, page: Page): Promise<string | undefined> {
    const { runtime, window } = this.shell
    // The user can still choose another place when this one cannot be made.
    const folder = namesFolder(options) ? undefined : await this.folderFor(page).catch(() => undefined)
    const path = await runtime.dialogs.save(window(), startingIn(options, folder))
    if (path) this.#lastFolder = dirname(path)
    return path
  }

  saveDocument(options: SaveDialogOptions, page: Page): Promise<string | undefined> {
    return this.#saveInRoom('document', options, page)
  }

  saveMade(options: SaveDialogOptions, page: Page): Promise<string | undefined> {
    return this.#saveInRoom('made', options, page)
  }

  async #saveInRoom(what: Saved, options: SaveDialogOptions, page: Page): Promise<string | undefined> {
    for (;;) {
      const path = await this.save(options, page)
      const room = path === undefined ? 'kept' : await this.shell.makeRoom(path, page, what)
      if (room !== 'saved') return room === 'free' ? path : undefined
    }
  }

  async folderFor(page: Page): Promise<string> {
    const { runtime, settings, fileOf } = this.shell
    const path = fileOf(page)
    // Nobody looks for anything beside what the program keeps, such as templates and copies of the service's documents.
    const isKept = path?.startsWith(runtime.program.folders.userData + sep)
    return path !== undefined && !isKept ? dirname(path) : (this.#lastFolder ?? settings.configuredDefaultSaveDir())
  }
}

/** One filter for all documents, then one for each kind. */
export function openFilters(): [FileFilter, ...FileFilter[]] {
  const filters = OFFERED.map(({ name, kind, older }) => ({ name: tm(name), extensions: [...extensionsOf(kind), ...older] }))
  return [{ name: tm('filterSupported'), extensions: filters.flatMap(({ extensions }) => extensions) }, ...filters]
}

/** A start path with a folder in it is the caller's own choice. */
function startingIn<Options extends { startPath?: string }>(options: Options, folder: string | undefined): Options {
  return folder === undefined || namesFolder(options) ? options : { ...options, startPath: join(folder, options.startPath ?? '') }
}

function namesFolder({ startPath = '' }: { startPath?: string }): boolean {
  return dirname(startPath) !== '.'
}

function extensionsOf(kind: EditorModule): string[] {
  return [...DOCUMENT_KINDS].flatMap(([extension, editor]) => (editor === kind ? [extension] : []))
}
