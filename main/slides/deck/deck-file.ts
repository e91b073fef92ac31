// The bytes of a deck for a file, and the check that they hold what its pages show.

import { UnsoundFileError, errorText } from '../../../common'
import { sharedBytes } from '../../files'
import { savePptx } from '../../pptx'
import { contentOf, readBackPptx } from '../../pptx/writer'
import type { Deck } from './deck'

export interface DeckFile {
  bytes: Uint8Array
  /** The number of what it holds. */
  state: number
  /** The flaw for which these bytes must replace no other file. */
  flaw?: { code: UnsoundFileError['code']; message: string }
}

/** The file of the deck as it stands now; edits go on meanwhile. */
export async function makeFile({ opened, state }: Deck): Promise<DeckFile> {
  const content = contentOf(opened)
  const bytes = sharedBytes(await savePptx(opened))
  try {
    await readBackPptx(bytes, content)
    return { bytes, state }
  } catch (error) {
    return { bytes, state, flaw: { code: error instanceof UnsoundFileError ? error.code : 'incomplete', message: errorText(error) } }
  }
}
