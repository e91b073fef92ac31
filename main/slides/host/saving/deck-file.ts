// The bytes of a deck for a file, and the check that they hold what its pages show.

import { UnsoundFileError } from '../../../../common'
import { readBackOfficeFile } from '../../../hosts/shared'
import { savePptx, type OpenedDeck } from '../../../pptx'
import { contentOf, readBackPptx } from '../../../pptx/writer'

export interface DeckFile {
  bytes: Promise<Uint8Array>
  /** `source` is the file that the deck came from. Throws `UnsoundFileError`. */
  readBack: (source?: string) => Promise<void>
}

/** Of the deck as it stands now. */
export function deckFile(opened: OpenedDeck): DeckFile {
  const content = contentOf(opened)
  const bytes = savePptx(opened)
  return {
    bytes,
    async readBack(source) {
      const made = await bytes
      const before = { source, opened: () => opened.archive.asOpened() }
      await Promise.all([readBackOfficeFile(made, before), readBackPptx(made, content)])
    },
  }
}

/** For a recovery copy: the one before is worth more than one that cannot be opened, and less than one that lacks something. */
export async function copyOf(opened: OpenedDeck, source: string): Promise<Uint8Array> {
  const { bytes, readBack } = deckFile(opened)
  await readBack(source).catch(error => {
    if (error instanceof UnsoundFileError && error.code === 'unreadable') throw error
    console.error('[slides] a recovery copy may lack something:', error)
  })
  return bytes
}
