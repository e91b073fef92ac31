// The open documents of one kind.

import { parse } from 'node:path'
import type { EditorModule } from '../../../../common'
import type { Page, View } from '../../../../runtime/types'
import { Turns } from '../../../files'
import type { DocumentStart, EditorShell } from '../../../shell'
import { newDraftName, recoveryCopiesOf, type DraftStart, type RecoveryCopies } from '../recovery'
import { OpenFile, type FileOwner, type FilesOfKind } from './open-file'

/** Of all kinds. */
const allOpen = new Set<OpenFile>()

/** Those of the documents that the page shows, or has shown. */
export function filesOf(page: Page): OpenFile[] {
  return [...allOpen].filter(({ owner }) => [...owner.pages()].includes(page))
}

export class OpenFiles implements FilesOfKind {
  readonly recovery: RecoveryCopies
  readonly saves = new Turns()
  readonly untitled = new Set<string>()
  readonly #open = new Set<OpenFile>()

  constructor(
    readonly shell: EditorShell,
    readonly kind: EditorModule,
  ) {
    this.recovery = recoveryCopiesOf(shell, kind)
  }

  /** The file of a page that shows a document of its own. */
  ofPage(page: View, { path, title, content }: DocumentStart): OpenFile {
    const { draftName = newDraftName(title || parse(path ?? '').name) } = (content ?? {}) as DraftStart
    const file = this.add({ id: page.id, pages: () => [page] }, path, draftName)
    page.destroyed.listen(() => this.remove(file))
    return file
  }

  add(owner: FileOwner, path: string | undefined, draftName: string): OpenFile {
    const file = new OpenFile(this, owner, path, draftName)
    this.#open.add(file)
    allOpen.add(file)
    return file
  }

  remove(file: OpenFile): void {
    this.#open.delete(file)
    allOpen.delete(file)
  }

  isOwnerThere(id: number): boolean {
    return [...this.#open].some(({ owner }) => owner.id === id)
  }

  /** Resolves when everything that was asked for is on disk. */
  async end(): Promise<void> {
    await this.saves.end()
    await this.recovery.end()
  }
}
