// A check as a document: HTML that the word processor lays out. The roles of its paragraphs and tables name their looks there.

import type { Lang } from '../../../../common'
import type { CounterpartyReport, CounterpartyScore } from '../../../../main/service/records/counterparty-report'
import type { Texts } from '../../../strings'
import type { ShellKey } from '../../strings'
import { REQUISITES_BLANK, requisitesBlockRows, requisitesFromReport } from '../requisites'
import {
  ADVERSE_REGISTRIES,
  bailiffsLine,
  bankruptcyOf,
  companyIds,
  coverageNote,
  registryStatusWord,
  registryWord,
  riskScoreWord,
  roleWord,
  roubles,
  violationsWord,
} from './report-words'

/**
 * What a table cell may hold. Null and undefined are written as empty text, a number as it stands.
 */
type Cell = string | number | null | undefined
type Pair = readonly [label: string, value: Cell]

interface Section {
  title: string
  /** HTML. */
  body: string
}

/**
 * Builds the whole page as one string. Each text has to pass through esc, which para, table, facts
 * and subheading do by themselves; a piece written by hand, like the headings below, has to call
 * it. Parts with nothing to say are empty or falsy and are filtered out before joining.
 */
export function buildCounterpartyReportHtml(report: CounterpartyReport, t: Texts<ShellKey>, lang: Lang): string {
  const { entity, level, checkedAt, factors } = report
  const { displayName } = requisitesFromReport(report, lang)
  const ids = companyIds(entity, t)
  const levelWord = t(level === 'full' ? 'ktCpReportLevelFull' : 'ktCpReportLevelBrief')
  const bankruptcy = bankruptcyOf(factors)
  const coverage = coverageNote(report, t)
  // Optional sections spread an empty array when they have nothing, so they leave no gap. The
  // numbers are given afterwards, from the place in this finished list: a brief report without
  // verdict, risks, arrears or coverage note has the card as 1 and the requisites as 2.
  const sections = [
    ...conclusion(report, t),
    { title: t('ktCpSecCard'), body: facts(cardPairs(report, t, lang)) },
    ...risksAndArrears(report, t),
    { title: t('ktCpSecRequisites'), body: requisitesBody(report, lang) },
    ...(level === 'full' ? fullSections(report, t) : []),
    ...(coverage ? [{ title: t('ktCpSecCoverage'), body: para(coverage) }] : []),
  ]
  return [
    para(t('ktCpReportEyebrow').toLocaleUpperCase('ru'), 'eyebrow'),
    `<h1>${esc(displayName || entity.fullName || entity.inn)}</h1>`,
    ids && para(ids, 'meta'),
    para(`${levelWord} · ${t('ktCpCheckedAt', { date: stamp(checkedAt, lang) })}`, 'meta'),
    bankruptcy && para(`${t('ktCpBankruptcy')}: ${bankruptcy.description || t('ktCpBankruptcyFound')}`, 'alert'),
    facts(summaryPairs(report, t, lang)),
    ...sections.map(({ title, body }, index) => `<h2>${index + 1}. ${esc(title)}</h2>${body}`),
    para(t('ktCpReportDisclaimer'), 'note'),
  ]
    .filter(Boolean)
    .join('')
}

/**
 * The short table under the title. facts drops the pairs without a value, so a company without
 * arrears has no such row; the status falls back to the word for unknown and keeps its row.
 */
function summaryPairs(report: CounterpartyReport, t: Texts<ShellKey>, lang: Lang): Pair[] {
  const { entity, risk, taxArrears, bailiffs, registries } = report
  // Arrears of 2023 end in " (2023)"; without a year there are no empty brackets.
  const year = taxArrears?.year ? ` (${taxArrears.year})` : ''
  // Of the registries, only those that count against the company are named here. The card further
  // down lists them all.
  return [
    [t('ktCpRowStatus'), registryStatusWord(entity.status, lang) ?? t('ktCpStatusUnknown')],
    [t('ktCpRowRiskOverall'), riskScoreWord(risk?.overall, lang)],
    [t('ktCpSecTaxArrears'), taxArrears && `${roubles(taxArrears.total)}${year}`],
    [t('ktCpSecBailiffs'), bailiffs && bailiffsLine(bailiffs, t)],
    [
      t('ktCpRowRegistries'),
      registryNames(
        (registries ?? []).filter(code => ADVERSE_REGISTRIES.has(code)),
        lang,
      ),
    ],
  ]
}

/**
 * Returns a list of one section or none, so that the caller can spread it.
 */
function conclusion({ factors, recommendation }: CounterpartyReport, t: Texts<ShellKey>): Section[] {
  if (!factors?.length && !recommendation) return []
  const withScore = (score: CounterpartyScore) => (factors ?? []).filter(factor => factor.score === score)
  const columns = [t('ktCpColFactor'), t('ktCpColComment')]
  const listed = [
    [t('ktCpSecNegative'), withScore('negative')],
    [t('ktCpSecAttention'), withScore('attention')],
  ] as const
  // Positive factors are given by name in one paragraph, without their descriptions, while the
  // negative and attention ones get a table each.
  const positive = withScore('positive')
  const body = [
    recommendation && para(recommendation, 'callout'),
    ...listed.map(
      ([title, found]) =>
        found.length > 0 &&
        subheading(title) +
          table(
            columns,
            found.map(({ name, description }) => [name, description]),
          ),
    ),
    positive.length > 0 && subheading(t('ktCpSecPositive', { n: positive.length })) + para(positive.map(({ name }) => name).join('; ')),
  ]
  return [{ title: t('ktCpSecVerdict'), body: body.filter(Boolean).join('') }]
}

/**
 * Pairs may hold null or blanks, since facts leaves those out. The capital is null and not a dash
 * when unknown, because facts would keep a dash. A head with neither position nor name yields a
 * single space, which facts treats as empty; stray spaces at the ends of other values are trimmed
 * by row.
 */
function cardPairs(report: CounterpartyReport, t: Texts<ShellKey>, lang: Lang): Pair[] {
  const { entity, head, founders, employees, registries } = report
  const { contacts, charterCapital } = entity
  return [
    [t('ktCpRowFullName'), entity.fullName],
    [t('ktCpRowStatus'), registryStatusWord(entity.status, lang)],
    [t('ktCpRowRegDate'), day(entity.regDate)],
    [t('ktCpRowAddress'), entity.address],
    [t('ktCpRowOkved'), entity.okved],
    [t('ktCpRowCapital'), typeof charterCapital === 'number' ? roubles(charterCapital) : null],
    [t('ktCpRowHead'), head && `${head.position ?? ''} ${head.name ?? ''}`],
    [t('ktCpRowFounders'), founders.map(founderText).join('; ')],
    [t('ktCpRowEmployees'), employees],
    [t('ktCpRowPhones'), contacts.phones.join(', ')],
    [t('ktCpRowEmails'), contacts.emails.join(', ')],
    [t('ktCpRowWebsite'), contacts.website],
    [t('ktCpRowRegistries'), registryNames(registries ?? [], lang)],
  ]
}

/**
 * Each of the two tables is a section of its own and is left out when it has no rows. The total of
 * the arrears does not appear here, as summaryPairs already tells it.
 */
function risksAndArrears({ risk, taxArrears }: CounterpartyReport, t: Texts<ShellKey>): Section[] {
  const sections: Section[] = []
  if (risk?.indexes.length) {
    const rows = risk.indexes.map(({ label, level }) => [label, level ?? '—'])
    sections.push({ title: t('ktCpSecRisk'), body: table([t('ktCpColIndex'), t('ktCpColLevel')], rows) })
  }
  if (taxArrears?.items.length) {
    const rows = taxArrears.items.map(({ name, total }) => [name, roubles(total)])
    sections.push({ title: t('ktCpSecTaxArrears'), body: table([t('ktCpColTax'), t('ktCpColAmount')], rows) })
  }
  return sections
}

function requisitesBody(report: CounterpartyReport, lang: Lang): string {
  const requisites = requisitesFromReport(report, lang)
  // The signature is taken out of the table because it closes the section as a paragraph of its
  // own.
  const rows = requisitesBlockRows(requisites, lang).filter(({ key }) => key !== 'signature')
  // An empty value becomes REQUISITES_BLANK, since facts would leave out a pair whose value is
  // empty.
  const pairs = rows.map(({ label, value }): Pair => [label, value || REQUISITES_BLANK])
  return para(requisites.preamble, 'callout') + facts(pairs) + para(requisites.signature)
}

/** Each source has its section, also when it did not answer or holds nothing. */
function fullSections(report: CounterpartyReport, t: Texts<ShellKey>): Section[] {
  // All rows of each source are written, while the page cuts its lists short.
  const { finances, enforcements, legalCases, courtCards, contracts, inspections, fedresurs, graph } = report
  const columns = (...keys: ShellKey[]): string[] => keys.map(key => t(key))
  // Decides between three cases: rows make a table, an empty array says that there is nothing, and
  // null or undefined says that the source failed. Callers therefore hand on a missing list as it
  // is and do not replace it with an empty one. The names and the cells of a row have to agree in
  // number and order, which nothing checks.
  const listed = (title: string, names: readonly string[], rows: readonly Cell[][] | null | undefined): Section => {
    const body = rows?.length ? table(names, rows) : para(t(rows ? 'ktCpNone' : 'ktCpSourceFailed'), 'note')
    return { title, body }
  }
  // Edges refer to nodes by id. A node that is not in the graph, or has an empty label, is shown
  // by its id.
  const labelOf = (id: string): string => graph?.nodes.find(node => node.id === id)?.label || id
  // The order here is the order in the document. Court cards, fedresurs and the graph may yield a
  // falsy value in place of a section, which the filter at the end removes before numbering.
  const sections: (Section | false | undefined | null)[] = [
    listed(
      t('ktCpSecFinances'),
      columns('ktCpColYear', 'ktCpColRevenue', 'ktCpColProfit', 'ktCpColAssets', 'ktCpColLiabilities'),
      finances?.map(({ year, revenue, profit, assets, liabilities }) => [year, ...[revenue, profit, assets, liabilities].map(roubles)]),
    ),
    listed(
      t('ktCpSecEnforcements'),
      columns('ktCpColNumber', 'ktCpColDate', 'ktCpColSubjectOfClaim', 'ktCpColAmount', 'ktCpColRemaining', 'ktCpColBailiff'),
      enforcements?.map(({ number, date, subject, status, amount, remaining, bailiff, claimant }) => [
        number,
        day(date),
        subject ?? status,
        roubles(amount),
        roubles(remaining),
        bailiff ?? claimant,
      ]),
    ),
    listed(
      t('ktCpSecCases'),
      columns('ktCpColNumber', 'ktCpColDate', 'ktCpColCourt', 'ktCpColRole', 'ktCpColAmount'),
      legalCases?.map(({ number, date, court, role, claim }) => [number, day(date), court, roleWord(role, t), roubles(claim)]),
    ),
    courtCards &&
      listed(
        t('ktCpSecPractice', { n: courtCards.total }),
        columns('ktCpColNumber', 'ktCpColCourt', 'ktCpColCategory', 'ktCpColResult'),
        courtCards.items.map(({ caseNumber, court, category, resultType, status }) => [caseNumber, court, category, resultType ?? status]),
      ),
    listed(
      t('ktCpSecContracts'),
      columns('ktCpColNumber', 'ktCpColDate', 'ktCpColAmount', 'ktCpColCustomer', 'ktCpColSubject', 'ktCpColLaw'),
      contracts?.map(({ number, date, amount, customer, subject, law }) => [
        number,
        day(date),
        roubles(amount),
        customer,
        subject,
        law ? t('ktCpLaw', { law }) : '',
      ]),
    ),
    listed(
      t('ktCpSecInspections'),
      columns('ktCpColDate', 'ktCpColAuthority', 'ktCpColKind', 'ktCpColResult', 'ktCpColViolations'),
      inspections?.map(({ from, authority, kind, result, violations }) => [
        day(from),
        authority,
        kind,
        result,
        violationsWord(violations, t),
      ]),
    ),
    fedresurs !== undefined &&
      listed(
        t('ktCpSecFedresurs'),
        columns('ktCpColDate', 'ktCpColNotice'),
        fedresurs?.map(({ date, title, type }) => [day(date), title ?? type]),
      ),
    graph &&
      graph.edges.length > 0 &&
      listed(
        t('ktCpSecGraph'),
        columns('ktCpColFrom', 'ktCpColRole', 'ktCpColTo'),
        graph.edges.map(({ from, to, role }) => [labelOf(from), role, labelOf(to)]),
      ),
  ]
  return sections.filter(section => !!section)
}

/** In brackets what a founder holds. */
export function founderText({ name, sharePercent }: CounterpartyReport['founders'][number]): string {
  // Tests for a number so that a share of 0 is still written, as "(0%)". The page's card uses this
  // wording too.
  return typeof sharePercent === 'number' ? `${name} (${sharePercent}%)` : name
}

/**
 * No codes give empty text, and the row then drops out of facts.
 */
function registryNames(codes: readonly string[], lang: Lang): string {
  return codes.map(code => registryWord(code, lang)).join('; ')
}

function day(value: string | null): string {
  // "2024-03-05T10:00:00" becomes "05.03.2024". Text that does not begin with such a date stays as
  // it is, and null becomes empty text. The s flag lets the tail run over line breaks, so nothing
  // after the date is left behind.
  return (value ?? '').replace(/^(\d{4})-(\d\d)-(\d\d).*$/s, '$3.$2.$1')
}

/** The time by this computer's clock. */
function stamp(value: string, lang: Lang): string {
  const moment = new Date(value)
  // Text that is no date is returned unchanged; formatting it would print "Invalid Date".
  if (Number.isNaN(moment.getTime())) return value
  const format = { day: '2-digit', month: '2-digit', year: 'numeric', hour: '2-digit', minute: '2-digit' } as const
  // The British format keeps the day before the month, as the Russian one does.
  return moment.toLocaleString(lang === 'ru' ? 'ru-RU' : 'en-GB', format)
}

function subheading(text: string): string {
  return `<h3>${esc(text)}</h3>`
}

/**
 * The role is written without escaping, which its closed list of words allows.
 */
function para(text: string, role?: 'eyebrow' | 'meta' | 'alert' | 'callout' | 'note'): string {
  return `<p${role ? ` data-role="${role}"` : ''}>${esc(text)}</p>`
}

function table(columns: readonly string[], rows: readonly (readonly Cell[])[]): string {
  const head = columns.map(name => `<th>${esc(name)}</th>`).join('')
  return `<table><thead><tr>${head}</tr></thead><tbody>${rows.map(row).join('')}</tbody></table>`
}

/** Pairs without a value are left out. */
function facts(pairs: readonly Pair[]): string {
  // Compares the trimmed text and not the truth of the value, so 0 employees keeps its row while
  // blanks, null and undefined lose theirs.
  const known = pairs.filter(([, value]) => String(value ?? '').trim() !== '')
  // With no pair left there is no table at all, and callers can join the empty text freely.
  return known.length > 0 ? `<table data-role="facts"><tbody>${known.map(row).join('')}</tbody></table>` : ''
}

function row(cells: readonly Cell[]): string {
  // Only text is trimmed. Numbers go to esc as they are.
  return `<tr>${cells.map(cell => `<td>${esc(typeof cell === 'string' ? cell.trim() : cell)}</td>`).join('')}</tr>`
}

function esc(text: Cell): string {
  // The ampersand has to come first; otherwise "<" would turn into "&lt;" and then into
  // "&amp;lt;". Quotes are left alone, so the result fits between tags and not inside an
  // attribute.
  return String(text ?? '')
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
}
