import type { Office } from '../readers/office'

export interface PublicDocument {
  /** With its folder, such as "public/docx/poi__Headers.docx". */
  name: string
  bytes: Uint8Array
}

/** What each file beside this one exports as `check`. */
export interface PublicCheck {
  /** Of the corpus, such as "public/docx". */
  folders: readonly string[]
  /**
   * Opens the document, changes one thing as a user would, saves it, and has another program read it. Answers what is wrong but for the
   * change, as "cause: particulars": equal causes are told together.
   */
  problems: (document: PublicDocument, office: Office) => Promise<string[]>
  /** Why some documents cannot come out alike, by name: damaged on purpose, a password, a fault of the other program. */
  explained: Readonly<Record<string, string>>
  /** After the last document. */
  close?: () => Promise<void>
}
