// An added text that no save could write is told at once, where it stands, and not when it is lost.

import { useEffect, useState } from 'react'
import type { PdfEditSkip } from '../../../main/pdf/edit/channels'
import { useStrings } from '../../../page/strings'
import { reasonText } from '../content/reasons'
import { drawingRequests, type Drawing } from '../marking/drawings'
import { PDF_STRINGS } from '../strings'
import type { PdfDesk } from '../desk/desk'

/** These letters are in every font that the program brings. */
const USUAL = /^[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\p{P}\p{N}\p{Z}\s$+<=>€£]*$/u

interface RefusedTextProps {
  desk: PdfDesk
  drawing: Extract<Drawing, { kind: 'text' }>
  /** In CSS pixels for each point. */
  scale: number
}

export function RefusedText({ desk: { api }, drawing, scale }: RefusedTextProps) {
  const t = useStrings(PDF_STRINGS)
  const [refusal, setRefusal] = useState<{ of: string; skip: PdfEditSkip | undefined }>()
  const { text } = drawing
  const [left, , , bottom] = drawing.box
  useEffect(() => {
    let isWanted = true
    if (USUAL.test(text)) return
    api.checkTextInserts(drawingRequests([drawing]).textInserts ?? []).then(
      ([skip]) => isWanted && setRefusal({ of: text, skip }),
      error => console.error('An added text could not be checked.', error),
    )
    return () => void (isWanted = false)
    // It may be moved and painted.
    // oxlint-disable-next-line exhaustive-deps
  }, [api, text])
  return (
    refusal?.skip &&
    refusal.of === text && (
      <span className="pdf-refused" role="alert" style={{ left: left * scale, top: bottom * scale }}>
        <span>{t(reasonText(refusal.skip))}</span>
      </span>
    )
  )
}
