// What the checks found, and what the user says to it. Findings that he has dismissed, and those that are over, stand apart.

import { ChevronRight } from 'lucide-react'
import { memo, useMemo, type ReactNode } from 'react'
import type { RegistryFlag, RegistrySubject } from '../../../../main/service/records/registry'
import { useI18n } from '../../strings'
import { Button } from '../../../ui'
import { Badge, Card } from '../../patterns'
import { registryDay } from '../formats'
import { REGISTRY_LANG as lang } from '../language'
import { SourceLink } from '../parts'
import { SEVERITY_TONES, SEVERITY_WORDS, checkLabel, registryWord } from '../words'
import { evidenceFacts } from './evidence'
import { flagGroups } from './flag-groups'
import './flags.css'

/**
 * Sorts the flags of a subject into open groups, dismissed ones and closed ones, and draws each
 * flag with its evidence and the decisions it allows. Nothing is stored here: a press goes through
 * the handlers to the parent, and a new subject brings the result back. The handlers should stay
 * the same functions between renders, because the memoized rows compare them.
 */
interface FlagHandlers {
  /**
   * Null takes a decision back. A false positive is not among the values, as it needs a comment
   * first and so goes through onFalsePositive.
   */
  onDecide: (flag: RegistryFlag, decision: 'confirmed' | null) => void
  onFalsePositive: (flag: RegistryFlag) => void
}

export interface FlagsCardProps extends FlagHandlers {
  subject: RegistrySubject
  /** Holds the uuids of the flags that are being decided. */
  busy: ReadonlySet<string>
}

/**
 * The two handlers are gathered by the rest pattern and spread into each row. That object is new
 * on every render, which does no harm, since a row compares the functions in it and not the
 * object.
 */
export function FlagsCard({ subject: { flags, checking }, busy, ...handlers }: FlagsCardProps) {
  const { t } = useI18n()
  // Grouped again only when the list itself is another one, not when busy changes.
  const { open, dismissed, closed } = useMemo(() => flagGroups(flags), [flags])
  // A row gets a boolean and not the whole set. When one uuid enters busy, only the row of that
  // flag sees a changed property, and the others are not drawn again.
  const itemsOf = (shown: readonly RegistryFlag[]): ReactNode =>
    shown.map(flag => <FlagItem key={flag.uuid} flag={flag} isBusy={busy.has(flag.uuid)} {...handlers} />)
  return (
    <Card title={t('ktRgFlags')}>
      {open.length === 0 && <p className="form-note">{t(checking ? 'ktRgFlagsPending' : 'ktRgNoFlags')}</p>}
      <ul className="flags">
        {open.map(group =>
          group.isCollapsed ? (
            <li key={group.checkCode}>
              <Closed
                summary={
                  <>
                    <Badge tone={SEVERITY_TONES[group.severity]} lang={lang}>
                      {registryWord(SEVERITY_WORDS, group.severity, lang)}
                    </Badge>
                    <strong lang={lang}>{checkLabel(group.checkCode, lang)}</strong>
                    {t('ktRgGroupCount', { n: group.flags.length })}
                  </>
                }
              >
                {itemsOf(group.flags)}
              </Closed>
            </li>
          ) : (
            itemsOf(group.flags)
          ),
        )}
        {dismissed.length > 0 && (
          <li>
            <Closed summary={t('ktRgDismissedFlags', { n: dismissed.length })}>{itemsOf(dismissed)}</Closed>
          </li>
        )}
        {closed.length > 0 && (
          <li>
            <Closed summary={t('ktRgClosedFlags', { n: closed.length })}>{itemsOf(closed)}</Closed>
          </li>
        )}
      </ul>
    </Card>
  )
}

/**
 * Folds by the browser's own details element, so no state is needed and it starts closed. The rows
 * are inside a list of their own, because they are list items and the group itself stands within
 * an item of the outer list.
 */
function Closed({ summary, children }: { summary: ReactNode; children: ReactNode }) {
  return (
    <details className="flag-group">
      <summary>
        <ChevronRight size={14} aria-hidden />
        {summary}
      </summary>
      <ul className="flags">{children}</ul>
    </details>
  )
}

/** Drawn again only when a newer subject has come or its own decision is under way: a dossier may hold hundreds. */
const FlagItem = memo(function FlagItem({
  flag,
  isBusy,
  onDecide,
  onFalsePositive,
}: { flag: RegistryFlag; isBusy: boolean } & FlagHandlers) {
  const { t } = useI18n()
  // Open and decision together choose the buttons: an open flag without a decision can be
  // confirmed or dismissed, a decided one can only have its decision cleared, and a closed one
  // without a decision offers nothing. A flag that is no longer open keeps its severity word but
  // gets the muted tone.
  const { severity, title, open, decision, needsManual, evidence } = flag
  // Facts are pairs of label and value, records are lines of text, and either list may be empty.
  // Their keys are positions, as the entries carry no id that is used here.
  const { facts, records } = evidenceFacts(evidence, lang)
  return (
    <li className="flag">
      <div>
        <p className="flag-title">
          <Badge tone={open ? SEVERITY_TONES[severity] : 'muted'} lang={lang}>
            {registryWord(SEVERITY_WORDS, severity, lang)}
          </Badge>
          <strong lang={lang}>{title}</strong>
          {needsManual && <Badge tone="warn">{t('ktRgNeedsManual')}</Badge>}
        </p>
        {facts.length > 0 && (
          <dl className="flag-facts" lang={lang}>
            {facts.map(({ label, value, url }, index) => (
              <div key={index}>
                <dt>{label}</dt>
                <dd>
                  <SourceLink url={url} label={`${t('ktRgOpenSource')}: ${value}`}>
                    {value}
                  </SourceLink>
                </dd>
              </div>
            ))}
          </dl>
        )}
        {records.length > 0 && (
          <ul className="flag-records" lang={lang}>
            {records.map(({ text, url }, index) => (
              <li key={index}>
                <SourceLink url={url} label={`${t('ktRgOpenSource')}: ${text}`}>
                  {text}
                </SourceLink>
              </li>
            ))}
          </ul>
        )}
        {decision && <Decision flag={flag} />}
      </div>
      <div className="flag-actions">
        {open && !decision && (
          <>
            <Button size="small" aria-disabled={isBusy} onClick={isBusy ? undefined : () => onDecide(flag, 'confirmed')}>
              {t('ktRgConfirm')}
            </Button>
            <Button size="small" aria-disabled={isBusy} onClick={isBusy ? undefined : () => onFalsePositive(flag)}>
              {t('ktRgFalsePositive')}
            </Button>
          </>
        )}
        {decision && (
          <Button size="small" aria-disabled={isBusy} onClick={isBusy ? undefined : () => onDecide(flag, null)}>
            {t('ktRgClearDecision')}
          </Button>
        )}
      </div>
    </li>
  )
})

/**
 * Drawn only for a flag with a decision, so any value other than 'confirmed' can be read as a
 * false positive.
 */
function Decision({ flag: { decision, decisionComment, decidedAt } }: { flag: RegistryFlag }) {
  const { t } = useI18n()
  const word = t(decision === 'confirmed' ? 'ktRgDecisionConfirmed' : 'ktRgDecisionFalse')
  // Built up from what is there: with a day and a comment it reads "word, day: comment", without
  // the day "word: comment", and with neither just the word.
  const line = decidedAt ? `${word}, ${registryDay(decidedAt, lang)}` : word
  return <p>{decisionComment ? `${line}: ${decisionComment}` : line}</p>
}
