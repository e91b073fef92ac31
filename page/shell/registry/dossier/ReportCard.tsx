// The service's own report on a company of the Russian registers, as it came with the checks.

import type { CounterpartyReport } from '../../../../main/service/records/counterparty-report'
import { useI18n } from '../../strings'
import { Card, CardPart, DataTable, Pair, Pairs } from '../../patterns'
import { registryMoney } from '../formats'
import { REGISTRY_LANG as lang } from '../language'
import { FactorList, Relations } from '../parts'
import { Money } from './ProfileCard'

/**
 * The cut is made from the start of the list in the order received, without sorting: of ten years
 * the first eight are shown.
 */
const YEARS_SHOWN = 8
const RELATIONS_SHOWN = 40

/**
 * Each block depends on its own part of the report, and a part that is null leaves no heading
 * behind. The graph tells two cases apart: without a graph there is no block, while a graph
 * without edges says that no relations were found. Court cases are similar, since an empty list is
 * still a list and is told as 0.
 */
export function ReportCard({ report }: { report: CounterpartyReport }) {
  const { t } = useI18n()
  const { recommendation, factors, risk, courtCards, legalCases, finances, graph } = report
  // Missing factors count as none, so both lists below always get an array. A factor with a score
  // other than the two asked for does not appear on this card.
  const factorsOf = (score: string) => (factors ?? []).filter(factor => factor.score === score)
  // An overall word or a single index is enough to open the block; a risk record with neither
  // would leave an empty heading. An index without a level still gets its row, with a dash.
  const hasRisk = risk && (risk.overall || risk.indexes.length > 0)
  return (
    <Card title={t('ktRgReport')}>
      {recommendation && (
        <p>
          <strong>{t('ktRgRecommendation')}:</strong> <span lang={lang}>{recommendation}</span>
        </p>
      )}
      <FactorList title={t('ktRgFactorsNegative')} tone="bad" factors={factorsOf('negative')} />
      <FactorList title={t('ktRgFactorsAttention')} tone="warn" factors={factorsOf('attention')} />
      {hasRisk && (
        <CardPart title={t('ktRgRisk')}>
          <Pairs>
            {risk.overall && <Pair label={t('ktRgRisk')}>{risk.overall}</Pair>}
            {risk.indexes.map(({ label, level }) => (
              <Pair key={label} label={label}>
                {level ?? '—'}
              </Pair>
            ))}
          </Pairs>
        </CardPart>
      )}
      {(courtCards || legalCases) && (
        <CardPart title={t('ktRgCourts')}>
          <ul>
            {courtCards && <CourtCounts {...courtCards} />}
            {legalCases && <li>{t('ktRgLegalCases', { n: legalCases.length })}</li>}
          </ul>
        </CardPart>
      )}
      {finances && finances.length > 0 && (
        <div className="card-part">
          <DataTable
            caption={t('ktRgFinances')}
            columns={[
              { key: 'year', label: t('ktRgColYear') },
              { key: 'revenue', label: t('ktRgColRevenue'), isNumeric: true },
              { key: 'profit', label: t('ktRgColProfit'), isNumeric: true },
              { key: 'assets', label: t('ktRgColAssets'), isNumeric: true },
            ]}
          >
            {finances.slice(0, YEARS_SHOWN).map(({ year, revenue, profit, assets }) => (
              <tr key={year}>
                <th scope="row">{year}</th>
                <td data-numeric="">{registryMoney(revenue, lang)}</td>
                <td data-numeric="">
                  <Money value={profit} />
                </td>
                <td data-numeric="">{registryMoney(assets, lang)}</td>
              </tr>
            ))}
          </DataTable>
        </div>
      )}
      {graph && (
        <CardPart title={t('ktRgGraph')}>
          {graph.edges.length === 0 ? (
            <p className="form-note">{t('ktRgGraphNone')}</p>
          ) : (
            <Relations graph={graph} shown={RELATIONS_SHOWN} />
          )}
        </CardPart>
      )}
    </Card>
  )
}

/** The two courts keep indexes of their own; a sum would count some cases twice. */
function CourtCounts({ total, arbitrationTotal, generalTotal }: NonNullable<CounterpartyReport['courtCards']>) {
  const { t } = useI18n()
  // Two lines are shown only when both courts gave a number, and zero is a number: 0 and 3 make
  // two lines. If either is missing, the total stands alone, since one court's count beside it
  // would look like the whole.
  if (typeof arbitrationTotal !== 'number' || typeof generalTotal !== 'number') return <li>{t('ktRgCourtsTotal', { n: total })}</li>
  return (
    <>
      <li>{t('ktRgCourtsArbitration', { n: arbitrationTotal })}</li>
      <li>{t('ktRgCourtsGeneral', { n: generalTotal })}</li>
    </>
  )
}
