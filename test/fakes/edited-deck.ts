import { expect } from 'vitest'
import { openPptx, savePptx } from '../../main/pptx'
import { runTxn, type EditOp, type OpRecord } from '../../main/pptx/edit'
import type { OpenedDeck } from '../../main/pptx/model'
import { deckProblems } from './deck-problems'
import { pptxBytes, type TestDeck } from './pptx'
import { slideRecords } from './slide-records'

export interface EditedDeck {
  opened: OpenedDeck
  records: OpRecord[]
  /** What the first op that failed was told, without how it is used. */
  refusal?: string
  /** The shapes of a slide as they are saved. */
  shapes: (slideIndex?: number) => string
}

/** Applies ops in one script. What comes of it has to be sound, and to be shown as it reads after a save. */
export async function editDeck(deck: TestDeck | OpenedDeck, ...ops: EditOp[]): Promise<EditedDeck> {
  const opened = 'archive' in deck ? deck : await openPptx(await pptxBytes(deck))
  const { records = [], failures } = runTxn(opened, { ops, now: new Date(0) })
  const saved = await savePptx(opened)
  expect(await deckProblems(saved)).toEqual([])
  const reopened = await openPptx(saved)
  expect(slideRecords(opened)).toEqual(slideRecords(reopened))
  const refusal = failures?.[0]?.error.replace(/\n?Usage:.*| Nothing was applied.*/g, '')
  const shapes = (slideIndex = 0): string => {
    const xml = reopened.archive.readText(reopened.deck.slides[slideIndex]!.path)!
    return /(?<=<p:grpSpPr\/>).*(?=<\/p:spTree>)/.exec(xml)![0].replace(/<a:extLst><a:ext uri="\{FF2B.*?<\/a:extLst>/g, '')
  }
  return { opened, records, shapes, ...(refusal !== undefined && { refusal }) }
}
