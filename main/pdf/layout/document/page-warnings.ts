// What a person should know about a page.

import type { DegradedReason, ExtractedPage, IrPage } from '../records'

/**
 * Typed over each `DegradedReason`, so a new reason without a label here does not compile. The
 * labels are fragments: `warningsOf` puts ", exported as full-page image" after them.
 */
const DEGRADED_LABEL: Readonly<Record<DegradedReason, string>> = {
  'bad-tounicode': 'unreliable text encoding (bad ToUnicode map)',
  'vertical-text': 'vertical or rotated text',
  crowded: 'more letters or drawings than a page of text holds',
  'low-confidence': 'low layout confidence',
  'content-lost': 'content could not be recovered',
  'graphics-lost': 'graphical content could not be recovered',
}

/** A page without a picture of it, or text that no cell can hold. */
export function hasLostContent({ rotatedDropped = 0 }: ExtractedPage, { scanned, degraded, render }: IrPage): boolean {
  // Dropped characters count even where the page has a `render`; being scanned or degraded counts
  // only without one.
  return rotatedDropped > 0 || ((scanned || degraded) && !render)
}

/** In the order of their weight. */
export function warningsOf(extracted: ExtractedPage, page: IrPage, confidence = 1): string[] {
  const { rotatedDropped = 0, vectorRegions, ocrTextRecovered, ocrImageKept } = extracted
  const { ignoredVerticalDecor = 0, shapes, warnings = [] } = page
  const isPicture = page.scanned || page.degraded
  // `addLostDrawings` takes the paths it drew out of this list, so the count is right only once
  // that has run.
  const strayPaths = shapes?.ignoredPaths.length ?? 0
  // Each text is built whether its row applies or not, so it must hold for absent values too. Rows
  // don't exclude each other: a scanned page without `render` gets both its own note and the one
  // on the failed render.
  const notes: readonly (readonly [applies: boolean | undefined, text: string])[] = [
    [ocrTextRecovered && ocrImageKept, 'graphics-dominant searchable scan, exported as full-page image'],
    [ocrTextRecovered && !ocrImageKept, 'hidden OCR text layer recovered from scanned page image'],
    [page.ocrRecovered, `scanned page, text recovered via local OCR (confidence ${confidence.toFixed(2)})`],
    [page.scanned, 'scanned page, exported as full-page image'],
    [page.degraded, `${page.degradedReason ? DEGRADED_LABEL[page.degradedReason] : 'unknown'}, exported as full-page image`],
    [isPicture && !page.render, 'fallback render failed, page content dropped'],
    [rotatedDropped > 0, `${rotatedDropped} rotated char(s) dropped (not representable in cells)`],
    [vectorRegions.length > 0, `${vectorRegions.length} vector illustration region(s) rendered as image`],
    [strayPaths > 0, `${strayPaths} stray vector path(s) ignored (curves/diagonals outside illustration regions)`],
    [ignoredVerticalDecor > 0, `${ignoredVerticalDecor} decorative line(s) ignored (vertical or over the per-page cap)`],
  ]
  // An undefined condition counts as false, and an empty array leaves no gap. The page's own
  // warnings come last.
  return [...notes.flatMap(([applies, text]) => (applies ? text : [])), ...warnings]
}
