// The party's clause and numbers for a contract, ready to be copied.

import { useI18n } from '../strings'
import { Button, useCopying } from '../../ui'
import { Card, Pair, Pairs } from '../patterns'
import { REQUISITES_BLANK, requisitesBlockRows, requisitesFromReport, requisitesText, type RequisitesReport } from './requisites'

export interface RequisitesCardProps {
  report: RequisitesReport
  /** How the assistant puts them into a contract. */
  hint: string
  /**
   * Governs the card alone: requisitesText is not told of it, so the copied text is the same
   * either way.
   */
  showsSignature?: boolean
}

/**
 * Rows, preamble, caveats and copied text all come from one requisites value, so they agree in
 * content and language. The signature is filtered out of the rows because it has a paragraph of
 * its own, and a row without a value shows REQUISITES_BLANK.
 */
export function RequisitesCard({ report, hint, showsSignature }: RequisitesCardProps) {
  const { t, lang } = useI18n()
  const requisites = requisitesFromReport(report, lang)
  // The text is put together inside the callback, not on each render.
  const [isCopied, copy] = useCopying(() => navigator.clipboard.writeText(requisitesText(requisites, lang)))
  const { preamble, caveats, signature } = requisites
  return (
    <Card
      title={t('ktRgRequisites')}
      aside={
        <Button size="small" onClick={copy}>
          <span role="status">{t(isCopied ? 'ktRgCopied' : 'ktRgCopy')}</span>
        </Button>
      }
    >
      <p>{preamble}</p>
      <Pairs>
        {requisitesBlockRows(requisites, lang)
          .filter(({ key }) => key !== 'signature')
          .map(({ key, label, value }) => (
            <Pair key={key} label={label}>
              {value || REQUISITES_BLANK}
            </Pair>
          ))}
      </Pairs>
      {showsSignature && <p className="form-note">{signature}</p>}
      {caveats.length > 0 && <p className="form-note">{caveats.join(' ')}</p>}
      <p className="form-note">{hint}</p>
    </Card>
  )
}
