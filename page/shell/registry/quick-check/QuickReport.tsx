// The report on a Russian company: the conclusion first, then the register's card, the clause for a contract, and with a full check what
// each source told.

import type { ReactNode } from 'react'
import { htmlLang } from '../../../../common'
import type { CounterpartyReport, CounterpartyScore } from '../../../../main/service/records/counterparty-report'
import { useI18n, type ShellKey } from '../../strings'
import { Button } from '../../../ui'
import { ActionLine, Badge, Card, CardPart, DataTable, Notice, Pair, Pairs, formatDate } from '../../patterns'
import { FactorList, Relations } from '../parts'
import { RequisitesCard } from '../RequisitesCard'
import { requisitesFromReport } from '../requisites'
import { founderText } from './report-document'
import {
  ADVERSE_REGISTRIES,
  bailiffsLine,
  bankruptcyOf,
  companyIds,
  coverageNote,
  registryStatusWord,
  registryWord,
  riskScoreWord,
  riskTone,
  roleWord,
  statusTone,
  violationsWord,
} from './report-words'
import type { QuickCheck, ShownCheck } from './use-quick-check'

/**
 * Caps the finance table at the first ten rows as the report orders them. Nothing here sorts by
 * year, so which years are seen depends on that order. The document built from the same report has
 * no such cap.
 */
const YEARS_SHOWN = 10
/**
 * Holds for each list that Entries draws. Longer lists end with a line that counts the rest: 18
 * entries give 15 lines and a remainder of 3.
 */
const ENTRIES_SHOWN = 15
const RELATIONS_SHOWN = 20

/**
 * The busy flags, the error and openAsDocument take their types from the hook's result, so a
 * change there reaches this component. fullError is a text key, translated on drawing.
 */
export interface QuickReportProps extends Pick<QuickCheck, 'isBusy' | 'isFullBusy' | 'fullError' | 'openAsDocument'> {
  check: ShownCheck
  onFullCheck: () => void
}

/**
 * A brief report gets the button for the full check, a full one gets the sources instead, so the
 * two are not seen together. While a check runs, both buttons are marked with aria-disabled, which
 * by itself does not stop a click; that is why the handler is taken away as well. A full check
 * that fails adds its notice above the buttons and leaves the rest of the report standing.
 */
export function QuickReport({ check, isBusy, isFullBusy, fullError, openAsDocument, onFullCheck }: QuickReportProps) {
  const { t } = useI18n()
  const { report } = check
  // An empty note draws no card.
  const coverage = coverageNote(report, t)
  return (
    <div className="quick-report">
      <Conclusion check={check} />
      <CompanyCard report={report} />
      <RequisitesCard report={report} hint={t('ktCpInsertHint')} showsSignature />
      {report.level === 'full' && <Sources report={report} />}
      {coverage && (
        <Card title={t('ktCpSecCoverage')}>
          <p>{coverage}</p>
        </Card>
      )}
      {fullError && <Notice tone="alert">{t(fullError)}</Notice>}
      <ActionLine>
        <Button aria-disabled={isBusy} onClick={isBusy ? undefined : openAsDocument}>
          {t('ktCpOpenReport')}
        </Button>
        {report.level === 'brief' && (
          <Button aria-disabled={isBusy} onClick={isBusy ? undefined : onFullCheck}>
            {t(isFullBusy ? 'ktCpFullChecking' : 'ktCpFullCheck')}
          </Button>
        )}
      </ActionLine>
    </div>
  )
}

function Conclusion({ check: { report, createdAt, isReused } }: { check: ShownCheck }) {
  const { t, lang, dateLocale } = useI18n()
  // Both factors and recommendation may be missing. If the list is empty and there is no
  // recommendation either, the whole verdict part is left out.
  const { entity, level, risk, factors, recommendation } = report
  // The word in the interface's language, the bare code if no word is known, or null if the
  // register gave none. The badge takes its tone from this word and not from the code: LIQUIDATED
  // becomes "Ликвидирована" in Russian, which contains "ликвид" and turns the badge bad.
  const status = registryStatusWord(entity.status, lang)
  const riskWord = riskScoreWord(risk?.overall, lang)
  // The extra badge appears when a factor proves bankruptcy and the status does not say so itself.
  // An active company with a negative Bankruptcy factor gets both badges, while one whose status
  // reads "Банкротство" gets the status badge alone. Both languages are tested because the status
  // may be a Russian word or a raw code.
  const tellsBankruptcy = bankruptcyOf(factors) && !/банкрот|bankrupt/i.test(status ?? '')
  // Factors that are null count as an empty list, so a recommendation can be shown without them.
  const withScore = (score: CounterpartyScore) => (factors ?? []).filter(factor => factor.score === score)
  // Kept in a variable because its length is needed twice: for the number in the summary line and
  // to leave out the folded block when nothing positive was found.
  const positive = withScore('positive')
  return (
    <Card
      title={requisitesFromReport(report, lang).displayName || entity.fullName || entity.inn || ''}
      aside={
        <div className="quick-badges">
          <Badge tone={statusTone(status)}>{status ?? t('ktCpStatusUnknown')}</Badge>
          {tellsBankruptcy && <Badge tone="bad">{t('ktCpBankruptcy')}</Badge>}
          {riskWord && <Badge tone={riskTone(riskWord)}>{t('ktCpRisk', { level: riskWord })}</Badge>}
          <Badge tone="muted">{t(level === 'full' ? 'ktCpLevelFull' : 'ktCpLevelBrief')}</Badge>
        </div>
      }
    >
      <p className="form-note">
        {companyIds(entity, t)}
        <br />
        {t('ktCpCheckedAt', { date: formatDate(createdAt, dateLocale) })}
        {isReused && ` · ${t('ktCpReused')}`}
      </p>
      {(factors?.length || recommendation) && (
        <div className="card-part">
          <h3>{t('ktCpSecVerdict')}</h3>
          {recommendation && <p>{recommendation}</p>}
          <FactorList title={t('ktCpSecNegative')} tone="bad" factors={withScore('negative')} />
          <FactorList title={t('ktCpSecAttention')} tone="warn" factors={withScore('attention')} />
          {positive.length > 0 && (
            <details>
              <summary>{t('ktCpSecPositive', { n: positive.length })}</summary>
              <FactorList tone="ok" factors={positive} />
            </details>
          )}
        </div>
      )}
    </Card>
  )
}

function CompanyCard({ report }: { report: CounterpartyReport }) {
  const { t, lang } = useI18n()
  // Gives a dash for a missing amount. A dash is a truthy value, so a row that should vanish
  // without an amount has to test for a number before it calls this.
  const money = useRoubles()
  // founders and licenses are read without a guard and have to be arrays, empty if need be. The
  // other parts may be null, and their rows or blocks then drop out.
  const { entity, head, founders, licenses, employees, registries, risk, taxArrears, bailiffs } = report
  const { contacts, charterCapital } = entity
  // The order here is the order on the page. Values that are false, null or empty text are
  // filtered out below, so each row has to end in one of these when it has nothing to tell.
  // Numbers become text first, since a bare 0 would be filtered too: 0 employees gives "0" and
  // stays. A head with neither position nor name is trimmed to empty text and goes.
  const details: [label: ShellKey, value: ReactNode][] = [
    ['ktCpRowFullName', entity.fullName],
    ['ktCpRowAddress', entity.address],
    ['ktCpRowRegDate', entity.regDate],
    ['ktCpRowOkved', entity.okved],
    ['ktCpRowCapital', typeof charterCapital === 'number' && money(charterCapital)],
    ['ktCpRowHead', head && `${head.position ?? ''} ${head.name ?? ''}`.trim()],
    ['ktCpRowFounders', founders.map(founderText).join(', ')],
    ['ktCpRowLicenses', licenses.length > 0 && String(licenses.length)],
    ['ktCpRowEmployees', typeof employees === 'number' && String(employees)],
    ['ktCpRowPhones', contacts.phones.join(', ')],
    ['ktCpRowEmails', contacts.emails.join(', ')],
    ['ktCpRowWebsite', contacts.website],
  ]
  // Registry codes, index labels and tax names serve as React keys, so each has to be unique
  // within its own list. A registry in ADVERSE_REGISTRIES gets a bad badge, the others a muted
  // one.
  return (
    <Card title={t('ktCpSecCard')}>
      <Pairs>
        {details
          .filter(([, value]) => value)
          .map(([label, value]) => (
            <Pair key={label} label={t(label)}>
              {value}
            </Pair>
          ))}
        {registries && registries.length > 0 && (
          <Pair label={t('ktCpRowRegistries')}>
            <span className="quick-badges">
              {registries.map(code => (
                <Badge key={code} tone={ADVERSE_REGISTRIES.has(code) ? 'bad' : 'muted'}>
                  {registryWord(code, lang)}
                </Badge>
              ))}
            </span>
          </Pair>
        )}
        {risk?.indexes.map(({ label, level }) => (
          <Pair key={label} label={label}>
            {level ?? '—'}
          </Pair>
        ))}
      </Pairs>
      {taxArrears && (
        <CardPart title={t('ktCpSecTaxArrears')}>
          <p>{t('ktCpTaxArrearsTotal', { year: taxArrears.year ?? '—', sum: money(taxArrears.total) })}</p>
          <Pairs>
            {taxArrears.items.map(({ name, total }) => (
              <Pair key={name} label={name}>
                {money(total)}
              </Pair>
            ))}
          </Pairs>
        </CardPart>
      )}
      {bailiffs && (
        <CardPart title={t('ktCpSecBailiffs')}>
          <p>{bailiffsLine(bailiffs, t)}</p>
        </CardPart>
      )}
    </Card>
  )
}

/**
 * The pieces of one line in a list. Falsy pieces are dropped before joining, which lets a caller
 * write a condition in place; a bare 0 would be lost as well, so amounts come in as formatted
 * text.
 */
type Parts = readonly (string | number | false | null | undefined)[]

/** A source that did not answer says so, and one that holds nothing too. */
function Sources({ report }: { report: CounterpartyReport }) {
  const { t } = useI18n()
  const money = useRoubles()
  // Null and an empty array mean different things here: null says that the source failed, an empty
  // array that it found nothing. The optional calls to map keep that difference, as they pass null
  // on and turn an empty array into another. Three parts can be absent altogether: court cards and
  // the graph when they hold no value, fedresurs only when it is undefined, because null there
  // still draws a card that reports the failure.
  const { finances, enforcements, legalCases, courtCards, contracts, inspections, fedresurs, graph } = report
  return (
    <>
      <Card title={t('ktCpSecFinances')}>
        {finances?.length ? (
          <DataTable
            caption={t('ktCpSecFinances')}
            hasHiddenCaption
            columns={[
              { key: 'year', label: t('ktCpColYear') },
              { key: 'revenue', label: t('ktCpColRevenue'), isNumeric: true },
              { key: 'profit', label: t('ktCpColProfit'), isNumeric: true },
              { key: 'assets', label: t('ktCpColAssets'), isNumeric: true },
              { key: 'liabilities', label: t('ktCpColLiabilities'), isNumeric: true },
            ]}
          >
            {finances.slice(0, YEARS_SHOWN).map(({ year, revenue, profit, assets, liabilities }) => (
              <tr key={year}>
                <th scope="row">{year}</th>
                <td data-numeric="">{money(revenue)}</td>
                <td data-numeric="">{money(profit)}</td>
                <td data-numeric="">{money(assets)}</td>
                <td data-numeric="">{money(liabilities)}</td>
              </tr>
            ))}
          </DataTable>
        ) : (
          <Nothing hasAnswered={!!finances} />
        )}
      </Card>
      <Entries
        title={t('ktCpSecEnforcements')}
        entries={enforcements?.map(({ date, subject, status, amount, remaining, bailiff, claimant }) => [
          date,
          subject ?? status,
          money(amount),
          typeof remaining === 'number' && t('ktCpRemaining', { sum: money(remaining) }),
          bailiff ?? claimant,
        ])}
      />
      <Entries
        title={t('ktCpSecCases')}
        entries={legalCases?.map(({ number, date, court, claim, role }) => [number, date, court, money(claim), roleWord(role, t)])}
      />
      {courtCards && (
        <Entries
          title={t('ktCpSecPractice', { n: courtCards.total })}
          entries={courtCards.items.map(({ caseNumber, court, category, resultType, status }) => [
            caseNumber,
            court,
            category,
            resultType ?? status,
          ])}
        />
      )}
      <Entries
        title={t('ktCpSecContracts')}
        entries={contracts?.map(({ date, amount, customer, subject, law, number }) => [
          date,
          money(amount),
          customer,
          subject,
          law && t('ktCpLaw', { law }),
          number,
        ])}
      />
      <Entries
        title={t('ktCpSecInspections')}
        entries={inspections?.map(({ from, authority, kind, result, violations }) => [
          from,
          authority,
          kind,
          result,
          violationsWord(violations, t),
        ])}
      />
      {fedresurs !== undefined && (
        <Entries title={t('ktCpSecFedresurs')} entries={fedresurs?.map(({ date, title, type }) => [date, title ?? type])} />
      )}
      {graph && (
        <Card title={t('ktCpSecGraph')}>
          <Relations graph={graph} shown={RELATIONS_SHOWN} />
        </Card>
      )}
    </>
  )
}

/**
 * Turns each entry into one line, its pieces parted by dots. The entries carry no id of their own,
 * so the position is the key; the list is drawn in the order given.
 */
function Entries({ title, entries }: { title: string; entries: readonly Parts[] | null | undefined }) {
  const { t } = useI18n()
  // Negative for short lists and -15 when there are no entries at all, hence the test for more
  // than zero below.
  const more = (entries?.length ?? 0) - ENTRIES_SHOWN
  return (
    <Card title={title}>
      {entries?.length ? (
        <ul>
          {entries.slice(0, ENTRIES_SHOWN).map((parts, index) => (
            <li key={index}>{parts.filter(Boolean).join(' · ')}</li>
          ))}
          {more > 0 && <li className="form-note">{t('ktCpMore', { n: more })}</li>}
        </ul>
      ) : (
        <Nothing hasAnswered={!!entries} />
      )}
    </Card>
  )
}

/**
 * Callers pass the array turned into a boolean, not its length: an empty array is true and reads
 * as "none", null is false and reads as a failed source.
 */
function Nothing({ hasAnswered }: { hasAnswered: boolean }) {
  const { t } = useI18n()
  return <p className="form-note">{t(hasAnswered ? 'ktCpNone' : 'ktCpSourceFailed')}</p>
}

/** Whole roubles as the page's language writes them; the document has a format of its own. */
function useRoubles(): (amount: number | null) => string {
  const { lang } = useI18n()
  // The fraction is rounded away, so 1234567.6 shows as 1234568 with the grouping of the language.
  const format = new Intl.NumberFormat(htmlLang(lang), { style: 'currency', currency: 'RUB', maximumFractionDigits: 0 })
  // Tests for a number and not for truth, so zero is written as an amount and only a missing one
  // becomes a dash.
  return amount => (typeof amount === 'number' ? format.format(amount) : '—')
}
