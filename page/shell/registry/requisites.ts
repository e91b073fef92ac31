// How a contract names a Russian company or sole entrepreneur: the party's clause, its numbers, and the line where it signs.

import type { CounterpartyReport } from '../../../main/service/records/counterparty-report'
import type { RegistrySubject } from '../../../main/service/records/registry'
import { fullNameGenitive, genderOf, nameWithInitials, positionGenitive, sentenceCasePosition, titleCaseName } from './russian-genitive'
import type { RegistryLang } from './words'

/** The parts of a report that this is made of. */
export interface RequisitesReport {
  /**
   * Narrowed to these fields so that a register subject without a full report can supply them too.
   */
  entity: Pick<CounterpartyReport['entity'], 'type' | 'fullName' | 'shortName' | 'inn' | 'ogrn' | 'kpp' | 'address'>
  head: CounterpartyReport['head']
}

export interface Requisites {
  /**
   * The short name of a company if it has one; for an entrepreneur, the prefix and the full name.
   */
  displayName: string
  /** The party's clause. */
  preamble: string
  /**
   * In the order in which a contract shows them, still without the basis and the signature, which
   * requisitesBlockRows appends.
   */
  rows: RequisitesRow[]
  authorityBasis: string
  signature: string
  /** What the user has to look at. */
  caveats: string[]
}

export interface RequisitesRow {
  /**
   * Does not depend on language or kind: the row stays ogrn even when its label is that of an
   * entrepreneur.
   */
  key: string
  label: string
  /** Empty for the user to fill in. */
  value: string
}

/**
 * Stands for a fact that has to be written in, unlike the longer stroke below, which is the place
 * for the signature itself.
 */
export const REQUISITES_BLANK = '__________'
const STROKE = '___________'

const EN = {
  inTheFace: 'represented by',
  actingM: 'acting under',
  actingF: 'acting under',
  charter: 'the Charter',
  certificate: 'the certificate of state registration',
  fullName: 'Full name',
  ogrn: 'OGRN',
  ogrnip: 'OGRNIP',
  inn: 'INN',
  kpp: 'KPP',
  address: 'Registered address',
  bank: 'Bank',
  account: 'Account',
  corr: 'Correspondent account',
  bik: 'BIC',
  basis: 'Basis of authority',
  signatureLabel: 'Signature',
  entrepreneurPrefix: 'Sole proprietor',
  noHead: 'The registry names no head: the signatory and the basis of authority must be filled in.',
  declension: 'The name was declined by rule; check the ending.',
  noKpp: 'No KPP in the registry.',
}
/**
 * The keys of the English table define the type, so a word added there has to be added to the
 * other two before they compile.
 */
type Words = Record<keyof typeof EN, string>

/**
 * The charter and the certificate are in the genitive, because they follow "на основании" in the
 * clause and in the row of the basis. Of the three tables this is the one where the masculine and
 * feminine forms differ.
 */
const RU: Words = {
  inTheFace: 'в лице',
  actingM: 'действующего на основании',
  actingF: 'действующей на основании',
  charter: 'Устава',
  certificate: 'свидетельства о государственной регистрации',
  fullName: 'Полное наименование',
  ogrn: 'ОГРН',
  ogrnip: 'ОГРНИП',
  inn: 'ИНН',
  kpp: 'КПП',
  address: 'Юридический адрес',
  bank: 'Банк',
  account: 'Расчётный счёт',
  corr: 'Корреспондентский счёт',
  bik: 'БИК',
  basis: 'Действует на основании',
  signatureLabel: 'Подпись',
  entrepreneurPrefix: 'Индивидуальный предприниматель',
  noHead: 'Руководитель в реестре не указан: подписанта и основание полномочий нужно вписать.',
  declension: 'Склонение Ф. И. О. выполнено по правилам; проверьте окончание.',
  noKpp: 'КПП в реестре нет.',
}

const PT: Words = {
  inTheFace: 'representada por',
  actingM: 'agindo com base em',
  actingF: 'agindo com base em',
  charter: 'os Estatutos',
  certificate: 'o certificado de registo estatal',
  fullName: 'Denominação completa',
  ogrn: 'OGRN',
  ogrnip: 'OGRNIP',
  inn: 'NIF (INN)',
  kpp: 'KPP',
  address: 'Sede',
  bank: 'Banco',
  account: 'Conta',
  corr: 'Conta correspondente',
  bik: 'BIC',
  basis: 'Base dos poderes',
  signatureLabel: 'Assinatura',
  entrepreneurPrefix: 'Empresário em nome individual',
  noHead: 'O registo não indica dirigente: o signatário e a base dos poderes têm de ser preenchidos.',
  declension: 'O nome foi declinado por regra; verifique a terminação.',
  noKpp: 'Sem KPP no registo.',
}

/** The words for it in the user's language; others are answered in English. */
export function requisitesFromReport({ entity, head }: RequisitesReport, lang: string): Requisites {
  const words = wordsOf(lang)
  const isEntrepreneur = entity.type === 'entrepreneur'
  // The full name comes first, and || also skips an empty one. An entrepreneur's name is a
  // person's and gets its letters recased; a company's is kept as registered.
  const name = isEntrepreneur ? titleCaseName(entity.fullName || entity.shortName || '') : entity.fullName || entity.shortName || ''
  const displayName = isEntrepreneur ? `${words.entrepreneurPrefix} ${name}`.trim() : entity.shortName || name
  // An entrepreneur is made the head of his own business, whatever head the report has.
  const signatory = signatoryOf(isEntrepreneur ? { name, position: words.entrepreneurPrefix } : head, isEntrepreneur, words)
  // An entrepreneur is not expected to have a KPP, so its absence is worth a caveat for a company
  // alone.
  const lacksKpp = !isEntrepreneur && !entity.kpp
  // The order here is the order on the page. The bank rows are null by design, since the report
  // has no such data, and become empty values for the user.
  const rows: [keyof Words, string | null][] = [
    ['fullName', name],
    ['ogrn', entity.ogrn],
    ['inn', entity.inn],
    ...(isEntrepreneur ? [] : [['kpp', entity.kpp] as [keyof Words, string | null]]),
    ['address', entity.address],
    ['bank', null],
    ['account', null],
    ['corr', null],
    ['bik', null],
  ]
  return {
    displayName,
    preamble: `${displayName}, ${words.inTheFace} ${signatory.representative}, ${signatory.acting} ${signatory.authorityBasis}`,
    rows: rows.map(([key, value]) => ({
      key,
      label: words[key === 'ogrn' && isEntrepreneur ? 'ogrnip' : key],
      value: value ?? '',
    })),
    authorityBasis: signatory.authorityBasis,
    signature: signatory.signature,
    caveats: [...signatory.caveats, ...(lacksKpp ? [words.noKpp] : [])],
  }
}

/** All that stands under the parties of a contract. */
export function requisitesBlockRows({ rows, authorityBasis, signature }: Requisites, lang: string): RequisitesRow[] {
  // The language has to be the one the requisites were made in, or these two labels will differ
  // from the rows above them.
  const { basis, signatureLabel } = wordsOf(lang)
  return [...rows, { key: 'basis', label: basis, value: authorityBasis }, { key: 'signature', label: signatureLabel, value: signature }]
}

/** As it is copied into a contract. */
export function requisitesText(requisites: Requisites, lang: string): string {
  // The signature is left out here because it closes the text on a line of its own. Values that
  // are empty on screen become a blank to write on.
  const rows = requisitesBlockRows(requisites, lang).filter(({ key }) => key !== 'signature')
  return [
    requisites.preamble,
    '',
    ...rows.map(({ label, value }) => `${label}: ${value || REQUISITES_BLANK}`),
    '',
    requisites.signature,
  ].join('\n')
}

/** The report on a subject of the Russian registers that may sign a contract as a company does; others have none. */
export function registryRequisitesReport(subject: RegistrySubject, registryLang: RegistryLang): RequisitesReport | undefined {
  const { kind, name, taxId, regNumber, profile, report } = subject
  if (registryLang !== 'ru' || kind === 'person') return undefined
  // A stored report wins over the profile, and the two are not mixed.
  if (report) return report
  const isCompany = kind === 'organization'
  // The first head listed is taken. The default applies when the list is empty, so the result is
  // null and not undefined.
  const [head = null] = isCompany ? (profile?.heads ?? []) : []
  // The profile goes before the subject's own fields, and || lets an empty value fall through as
  // well. With a profile tax number of 1, no profile registration number and 3 on the subject, the
  // result has inn 1 and ogrn 3.
  return {
    entity: {
      type: isCompany ? 'company' : 'entrepreneur',
      fullName: profile?.fullName || profile?.name || name,
      shortName: profile?.name ?? null,
      inn: profile?.taxId || taxId,
      ogrn: profile?.regNumber || regNumber,
      kpp: profile?.kpp ?? null,
      address: profile?.address ?? null,
    },
    head: head && { name: head.name, position: head.position },
  }
}

/** Whoever signs, by what right, and how that reads. An entrepreneur signs for himself. */
function signatoryOf(head: RequisitesReport['head'], isEntrepreneur: boolean, words: Words) {
  const name = titleCaseName(head?.name ?? '')
  const position = sentenceCasePosition(head?.position ?? '')
  // A company without a named head loses its position and basis too, as both depend on who signs.
  // An entrepreneur without a name goes on: the certificate remains the basis, and the
  // representative becomes a blank further down.
  if (!name && !isEntrepreneur) {
    return {
      representative: REQUISITES_BLANK,
      acting: words.actingM,
      authorityBasis: REQUISITES_BLANK,
      signature: `${REQUISITES_BLANK} ${STROKE} / ${REQUISITES_BLANK} /`,
      caveats: [words.noHead],
    }
  }
  // Compares the table itself, which works because wordsOf hands out the constants and never a
  // copy.
  const isRussian = words === RU
  // An entrepreneur's position is left out of the clause, since the display name already begins
  // with it, but it still opens the signature. For a Russian company "ГЕНЕРАЛЬНЫЙ ДИРЕКТОР" is
  // first put into sentence case, then becomes "Генерального директора" and finally "генерального
  // директора".
  const shownPosition = isEntrepreneur ? '' : isRussian ? lowerFirst(positionGenitive(position)) : position
  // The gender is read from the nominative name, not the declined one. Filtering drops an empty
  // position so that no space is left before the name, and trim does the same for the signature.
  return {
    representative: [shownPosition, isRussian ? fullNameGenitive(name) : name].filter(Boolean).join(' ') || REQUISITES_BLANK,
    acting: genderOf(name) === 'female' ? words.actingF : words.actingM,
    authorityBasis: isEntrepreneur ? words.certificate : words.charter,
    signature: `${position} ${STROKE} / ${isRussian ? nameWithInitials(name) : name} /`.trim(),
    caveats: isRussian ? [words.declension] : [],
  }
}

function wordsOf(lang: string): Words {
  // The match is exact: a tag with a region, such as pt-BR, gets English.
  return lang === 'ru' ? RU : lang === 'pt' ? PT : EN
}

function lowerFirst(text: string): string {
  // Just the first letter changes, so an abbreviation later in the position keeps its capitals.
  // Empty text stays empty, since charAt gives an empty string there.
  return text.charAt(0).toLowerCase() + text.slice(1)
}
