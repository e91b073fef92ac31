// Checks Russian companies by themselves, without a registry: a brief check first, the full one on demand. Every check is stored.

import { useState, type FormEvent, type ReactNode } from 'react'
import type { CounterpartyHistoryEntry } from '../../../../main/service/records/counterparty-report'
import type { Texts } from '../../../strings'
import { useI18n, type ShellKey } from '../../strings'
import { Button, TextField } from '../../../ui'
import { Card, Notice, PageView, formatDate } from '../../patterns'
import { QuotaLine } from '../parts'
import { QuickReport } from './QuickReport'
import { companyIds, registryStatusWord, riskScoreWord } from './report-words'
import { useQuickCheck } from './use-quick-check'
import './quick-check.css'

const QUERY_MIN = 2

/** `aside`: leads back to where this view was opened. */
export function QuickCheckView({ aside }: { aside?: ReactNode }) {
  const { t, lang, dateLocale } = useI18n()
  const work = useQuickCheck()
  const { candidates, current, history, limits, error, isBusy } = work
  const [query, setQuery] = useState('')
  const isReady = !isBusy && query.trim().length >= QUERY_MIN
  const submit = (event: FormEvent): void => {
    event.preventDefault()
    if (isReady) work.search(query)
  }
  return (
    <PageView
      title={t('ktCpTitle')}
      subtitle={t('ktCpSubtitle')}
      actions={aside}
      takesFocus
      isBusy={isBusy}
      notices={error && <Notice tone="alert">{t(error)}</Notice>}
    >
      <Card title={t('ktRgAddTitle')} aside={limits && <QuotaLine limits={limits} />}>
        <form className="lookup-form" onSubmit={submit}>
          <TextField
            aria-label={t('ktCpSearchPlaceholder')}
            placeholder={t('ktCpSearchPlaceholder')}
            readOnly={isBusy}
            value={query}
            onChange={event => setQuery(event.target.value)}
          />
          <Button look="primary" type="submit" aria-disabled={!isReady}>
            {t(isBusy ? 'ktCpChecking' : 'ktCpCheck')}
          </Button>
        </form>
        {candidates.length > 0 && (
          <ul className="section-rows">
            {candidates.map((candidate, index) => (
              <CompanyRow
                key={index}
                name={candidate.name || candidate.inn || candidate.ogrn || ''}
                details={companyIds(candidate, t)}
                onPick={() => work.check(candidate.inn ? { inn: candidate.inn, ogrn: null } : candidate, 'brief')}
              />
            ))}
          </ul>
        )}
      </Card>
      {current && <QuickReport {...work} check={current} onFullCheck={() => work.check(current.report.entity, 'full')} />}
      <Card title={t('ktCpHistory')}>
        {history.length === 0 ? (
          <p className="form-note">{t('ktCpHistoryEmpty')}</p>
        ) : (
          <ul className="section-rows">
            {history.map(entry => (
              <CompanyRow
                key={entry.id}
                name={entry.name || entry.inn || entry.ogrn || ''}
                details={detailsOf(entry, t, lang, dateLocale)}
                onPick={() => work.openStored(entry.id)}
              />
            ))}
          </ul>
        )}
      </Card>
    </PageView>
  )
}

function CompanyRow({ name, details, onPick }: { name: string; details: string; onPick: () => void }) {
  return (
    <li className="section-row" data-opens="">
      <button type="button" className="section-row-target" onClick={onPick}>
        <span className="section-row-text">
          <span className="section-row-name">{name}</span> <span className="section-row-details">{details}</span>
        </span>
      </button>
    </li>
  )
}

function detailsOf(entry: CounterpartyHistoryEntry, t: Texts<ShellKey>, lang: string, dateLocale: string): string {
  const { inn, level, status, riskOverall, createdAt } = entry
  const risk = riskScoreWord(riskOverall, lang)
  return [
    companyIds({ inn, ogrn: null }, t),
    t(level === 'full' ? 'ktCpLevelFull' : 'ktCpLevelBrief'),
    registryStatusWord(status, lang),
    risk && t('ktCpRisk', { level: risk }),
    formatDate(createdAt, dateLocale),
  ]
    .filter(Boolean)
    .join(' · ')
}
