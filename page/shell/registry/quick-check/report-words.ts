// How the view and the document of a Russian company's check word the codes of the report. Only the Russian interface translates them.

import type { CounterpartyReport } from '../../../../main/service/records/counterparty-report'
import type { Texts } from '../../../strings'
import type { ShellKey } from '../../strings'
import type { Tone } from '../../patterns'
import { registryNumber } from '../formats'

type Words = Readonly<Partial<Record<string, string>>>

/**
 * The keys are written as plainCode leaves a code, in small letters without spaces, hyphens or
 * underscores. A key such as "not_active" would not be found.
 */
const STATUS_WORDS: Words = {
  active: 'Действует',
  liquidated: 'Ликвидирована',
  liquidating: 'В стадии ликвидации',
  inliquidation: 'В стадии ликвидации',
  reorganizing: 'В процессе реорганизации',
  bankrupt: 'Банкротство',
  bankruptcy: 'Банкротство',
  inactive: 'Недействующая',
  notactive: 'Недействующая',
  terminated: 'Деятельность прекращена',
}

const SCORE_WORDS: Words = {
  negative: 'Отрицательная',
  attention: 'Требует внимания',
  positive: 'Положительная',
  neutral: 'Нейтральная',
}

/**
 * Looked up letter for letter, unlike the statuses and scores, so capitals matter here and in
 * ADVERSE_REGISTRIES.
 */
const REGISTRY_WORDS: Words = {
  Rsmp: 'Реестр субъектов МСП',
  DishonestSupplier: 'Реестр недобросовестных поставщиков',
  Sanction: 'Санкционные списки',
  Terrorist: 'Перечень террористов и экстремистов',
  UnreportedTax: 'Не сдают налоговую отчётность',
  IllegalRemuneration: 'Незаконное вознаграждение (ст. 19.28 КоАП РФ)',
  ReliablePartner: 'Реестр «Надёжные партнёры»',
  TppRf: 'Реестр ТПП РФ',
}

/** To be listed there counts against a company. */
export const ADVERSE_REGISTRIES: ReadonlySet<string> = new Set([
  'DishonestSupplier',
  'Sanction',
  'Terrorist',
  'UnreportedTax',
  'IllegalRemuneration',
])

/**
 * An id without an entry is shown as it is.
 */
const UNCOVERED_WORDS: Words = {
  bankruptcy: 'банкротство',
  pledges: 'залоги',
  unfairSuppliers: 'реестр недобросовестных поставщиков',
  sanctions: 'санкционные списки',
}

/** The first row that fits holds: "inactive" contains "active". */
const STATUS_TONES: readonly [tone: Tone, parts: readonly string[]][] = [
  ['bad', ['ликвид', 'прекращ', 'банкрот', 'недейств', 'исключ', 'liquidat', 'terminat', 'inactive', 'notactive', 'bankrupt']],
  ['ok', ['действ', 'active']],
  ['warn', ['реорганиз', 'реструктур', 'наблюдени']],
]

/**
 * Here too the first fitting row decides. The parts cover Russian words and English codes, as the
 * tone is read from whatever is shown.
 */
const RISK_TONES: readonly [tone: Tone, parts: readonly string[]][] = [
  ['bad', ['отриц', 'высок', 'negative', 'high']],
  ['ok', ['полож', 'низк', 'positive', 'low']],
  ['warn', ['нейтрал', 'средн', 'вниман', 'neutral', 'medium', 'attention']],
]

export function registryStatusWord(status: string | null, lang: string): string | null {
  return worded(STATUS_WORDS, status, lang, plainCode)
}

/**
 * Unlike a status, a score keeps its inner spaces and hyphens for the lookup.
 */
export function riskScoreWord(score: string | null | undefined, lang: string): string | null {
  return worded(SCORE_WORDS, score, lang, code => code.trim().toLowerCase())
}

/**
 * The fallback covers an empty code, for which worded returns null.
 */
export function registryWord(code: string, lang: string): string {
  return worded(REGISTRY_WORDS, code, lang, same => same) ?? code
}

export function statusTone(word: string | null): Tone {
  return toneOf(STATUS_TONES, word)
}

export function riskTone(word: string | null): Tone {
  return toneOf(RISK_TONES, word)
}

/** The factor by which the company is bankrupt. Others may say that none was found. */
export function bankruptcyOf(factors: CounterpartyReport['factors']) {
  return factors?.find(({ type, score }) => type === 'Bankruptcy' && score === 'negative')
}

/** What the check does not tell; empty when it tells all. */
export function coverageNote({ missing = [], sources }: CounterpartyReport, t: Texts<ShellKey>): string {
  // Sources are counted by their status. One failed and two disabled give two sentences, each with
  // its own number, and a status other than these two adds nothing.
  const count = (wanted: string): number => sources.filter(({ status }) => status === wanted).length
  const [failed, disabled] = [count('error'), count('disabled')]
  return [
    missing.length > 0 && `Проверка не покрывает: ${missing.map(id => UNCOVERED_WORDS[id] ?? id).join(', ')}.`,
    failed > 0 && t('ktCpSourcesFailed', { n: failed }),
    disabled > 0 && t('ktCpSourcesDisabled', { n: disabled }),
  ]
    .filter(Boolean)
    .join(' ')
}

/**
 * The page and the document share this line, so its sums are written by roubles in both.
 */
export function bailiffsLine(bailiffs: NonNullable<CounterpartyReport['bailiffs']>, t: Texts<ShellKey>): string {
  const { openCount, openSum, completedCount, completedSum } = bailiffs
  return t('ktCpBailiffsLine', {
    open: openCount,
    openSum: roubles(openSum),
    completed: completedCount,
    completedSum: roubles(completedSum),
  })
}

export function violationsWord(violations: boolean | null, t: Texts<ShellKey>): string {
  // Unknown is not the same as no violations: null gives empty text, which the page drops from its
  // line and the document leaves as an empty cell.
  if (typeof violations !== 'boolean') return ''
  return t(violations ? 'ktCpViolations' : 'ktCpNoViolations')
}

/**
 * Any role but plaintiff and defendant, null included, gets the word for other.
 */
export function roleWord(role: string | null, t: Texts<ShellKey>): string {
  if (role === 'plaintiff') return t('ktCpRolePlaintiff')
  return t(role === 'defendant' ? 'ktCpRoleDefendant' : 'ktCpRoleOther')
}

/** Whole roubles, as a Russian document writes them. */
export function roubles(amount: number | null | undefined): string {
  // Rounded before it is formatted, so 1234.5 counts as 1235. The no-break space keeps the sign on
  // the line of its number.
  return typeof amount === 'number' ? `${registryNumber(Math.round(amount), 'ru')}\u00A0₽` : '—'
}

/** The numbers of a company with their names. */
export function companyIds(
  { inn, ogrn, kpp }: { inn: string | null; ogrn: string | null; kpp?: string | null },
  t: Texts<ShellKey>,
): string {
  // A missing number takes its name with it, and with none at all the result is empty text.
  return [inn && `${t('ktCpInn')} ${inn}`, ogrn && `${t('ktCpOgrn')} ${ogrn}`, kpp && `${t('ktCpKpp')} ${kpp}`].filter(Boolean).join(' · ')
}

/**
 * Null or empty codes give null, so callers can choose their own fallback. keyOf brings the code
 * into the form of the table's keys, but what comes back without a match is the code as received.
 */
function worded(words: Words, code: string | null | undefined, lang: string, keyOf: (code: string) => string): string | null {
  if (!code) return null
  return (lang === 'ru' && words[keyOf(code)]) || code
}

/**
 * The first row with a matching part wins, so the order of the rows matters. Null or an unknown
 * word matches nothing and is muted.
 */
function toneOf(tones: typeof STATUS_TONES, word: string | null): Tone {
  // Spaces go as well, so "Не действует" becomes "недействует" and matches "недейств" before
  // "действ". The parts must therefore be in small letters without spaces.
  const text = plainCode(word ?? '')
  return tones.find(([, parts]) => parts.some(part => text.includes(part)))?.[0] ?? 'muted'
}

/** "NOT_ACTIVE" and "Not active" are one status. */
function plainCode(code: string): string {
  return code.replace(/[\s_-]+/g, '').toLowerCase()
}
