import { useEffect, useState } from 'react'
import { useStrings } from '../../../page/strings'
import { MessageLine } from '../../editor'
import { PDF_STRINGS } from '../strings'
import type { PdfDesk } from '../desk/desk'

/** Nobody shall take a page for empty that only lacks a font. */
export function FontLine({ desk: { reader } }: { desk: PdfDesk }) {
  const t = useStrings(PDF_STRINGS)
  const [isMissing, setMissing] = useState(false)
  useEffect(() => void reader.lettersMissing.then(() => setMissing(true)), [reader])
  return isMissing && <MessageLine>{t('fontMissing')}</MessageLine>
}
