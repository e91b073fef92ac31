// The document with which the program starts. Its tab is there with the window; its editor loads meanwhile.

import { basename } from 'node:path'
import { extensionOf } from '../../files'
import { DOCUMENT_KINDS, type TabInfo } from '../channels'
import type { Editors } from '../editors'
import { FIRST_ID } from '../tabs'
import type { Documents } from './documents'

export class FirstDocument {
  /** Shown until the document has a real one. The home screen is not to come before it. */
  tab?: TabInfo

  constructor(
    private readonly documents: Documents,
    private readonly editors: Editors,
  ) {}

  /** Before there is a window. */
  prepare(path: string): void {
    const kind = DOCUMENT_KINDS.get(extensionOf(path))
    if (!kind) return
    this.tab = { id: FIRST_ID, kind, title: basename(path), closable: true, active: true }
    // Opening the document tells of a failure.
    this.editors.host(kind).catch(() => undefined)
  }

  async open(path: string): Promise<boolean> {
    const isOpen = await this.documents.open(path)
    this.tab = undefined
    return isOpen
  }
}
