// What was extracted from a page becomes sections, columns and blocks.

import type { ExtractedPage, IrPage } from '../records'
import { newPageWork } from './page-work'
import { PASSES } from './passes'

/** Cleans the page's characters in place. */
export function analyzePage(extracted: ExtractedPage): IrPage {
  const { index, widthPt, heightPt, scanned, degraded, degradedReason, render } = extracted
  const page: IrPage = {
    index,
    widthPt,
    heightPt,
    blocks: [],
    scanned,
    degraded,
    ...(degradedReason && { degradedReason }),
    ...(render && { render }),
  }
  if (scanned || degraded) return page
  const work = newPageWork(extracted, page)
  for (const pass of PASSES) pass(work)
  return page
}
