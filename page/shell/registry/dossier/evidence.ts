// What a source reported about a finding, in the words of the register. The record is open: only what stands in the table is told.

import { listOf, recordOf, type JsonRecord } from '../../../../common'
import { isRegistryUrl } from '../../../../common/service-input'
import { registryDay, registryMoney, registryNumber } from '../formats'
import type { RegistryLang } from '../words'

/**
 * The label and value are ready to show. Only the fact that names the source carries a url.
 */
export interface Fact {
  label: string
  value: string
  url?: string
}

/** A court case or a pledge. */
export interface FoundRecord {
  text: string
  url?: string
}

/**
 * The format chooses the formatter in worded. It is a wish, not a promise about the type: a value
 * of another type is told as plain text where it can be.
 */
type Format = 'text' | 'date' | 'money' | 'number' | 'list'

/** In the order in which they are told. */
const FIELDS: readonly [key: string, format: Format, ru: string, pt: string][] = [
  ['caseNumber', 'text', 'Дело', 'Processo'],
  ['process', 'text', 'Производство', 'Processo de execução'],
  ['number', 'text', 'Номер', 'Número'],
  ['processDate', 'date', 'Возбуждено', 'Instaurado'],
  ['date', 'date', 'Дата', 'Data'],
  ['updateDate', 'date', 'Обновлено', 'Atualizado'],
  ['dateInclusion', 'date', 'Включён в реестр', 'Inclusão'],
  ['dateException', 'date', 'Исключён из реестра', 'Exclusão'],
  ['dateInvalid', 'date', 'Недействителен с', 'Inválido desde'],
  ['incorporationDate', 'date', 'Дата регистрации', 'Data de constituição'],
  ['period', 'text', 'Период', 'Período'],
  ['year', 'text', 'Год', 'Ano'],
  ['statusText', 'text', 'Статус', 'Estado'],
  ['activityStatus', 'text', 'Статус', 'Estado da atividade'],
  ['status', 'text', 'Статус', 'Estado'],
  ['name', 'text', 'Наименование', 'Nome'],
  ['registryName', 'text', 'ФИО в реестре', 'Nome no registo'],
  ['fio', 'text', 'ФИО', 'Nome'],
  ['birth', 'date', 'Дата рождения', 'Data de nascimento'],
  ['place', 'text', 'Место рождения', 'Local de nascimento'],
  ['inn', 'text', 'ИНН', 'NIF'],
  ['registryInn', 'text', 'ИНН по данным ФНС', 'NIF no registo'],
  ['ogrn', 'text', 'ОГРН', 'Matrícula'],
  ['regnum', 'text', 'Номер в реестре', 'Número no registo'],
  ['bik', 'text', 'БИК банка', 'Banco'],
  ['vatCode', 'text', 'Номер НДС', 'Número de IVA'],
  ['subject', 'text', 'Предмет', 'Objeto'],
  ['description', 'text', 'Описание', 'Descrição'],
  ['instance', 'text', 'Суд', 'Tribunal'],
  ['sum', 'money', 'Сумма', 'Montante'],
  ['total', 'money', 'Всего', 'Total'],
  ['openSum', 'money', 'Сумма открытых производств', 'Montante em aberto'],
  ['completedSum', 'money', 'Сумма оконченных', 'Montante concluído'],
  ['equity', 'money', 'Собственный капитал', 'Capital próprio'],
  ['profit', 'money', 'Чистая прибыль', 'Resultado líquido'],
  ['count', 'number', 'Количество', 'Número'],
  ['openCount', 'number', 'Открытых производств', 'Processos em aberto'],
  ['completedCount', 'number', 'Оконченных', 'Processos concluídos'],
  ['registries', 'list', 'Реестры', 'Registos'],
  ['message', 'text', 'Ответ реестра', 'Resposta do registo'],
]

/** By what the source found the subject. */
const MATCHED_BY: Readonly<Partial<Record<string, Record<RegistryLang, string>>>> = {
  inn: { ru: 'по ИНН', pt: 'pelo NIF' },
  ogrn: { ru: 'по ОГРН', pt: 'pela matrícula' },
  birthDate: { ru: 'по дате рождения', pt: 'pela data de nascimento' },
  birthPlace: { ru: 'по месту рождения', pt: 'pelo local de nascimento' },
}
const MATCH = { ru: 'Совпадение', pt: 'Correspondência' }
const SOURCE = { ru: 'Открыть в источнике', pt: 'Abrir na fonte' }

/**
 * The facts are told in a fixed order: the fields of the table, what the subject was matched by,
 * the link to the source, then the sums by item. The order of keys in the evidence has no
 * influence. Cases and pledges are returned apart as records.
 */
export function evidenceFacts(evidence: JsonRecord, lang: RegistryLang): { facts: Fact[]; records: FoundRecord[] } {
  // Cases come before pledges. The list is needed before the fields are worded, because it decides
  // how the total reads: 12345 alone is money, but with a case beside it a plain number.
  const found = [...recordsIn(evidence.cases), ...recordsIn(evidence.pledges)]
  const told = FIELDS.map(([key, format, ru, pt]) => ({
    label: lang === 'ru' ? ru : pt,
    // With the records beside it, the total is their number.
    value: worded(evidence[key], key === 'total' && found.length > 0 ? 'number' : format, lang),
  }))
  // A way of matching that the table does not know is shown as the source wrote it. A missing one
  // becomes '' and its fact is filtered out below.
  const matchedBy = scalar(evidence.matchedBy)
  const url = linkIn(evidence)
  // The name of each item becomes the label. A total that is not a number gives '', so an item
  // with the text '3' is left out while one with the number 3 is shown as money.
  const sums = recordsIn(evidence.items).map(({ name, total }) => ({
    label: scalar(name),
    value: typeof total === 'number' ? registryMoney(total, lang) : '',
  }))
  const facts: Fact[] = [
    ...told,
    { label: MATCH[lang], value: MATCHED_BY[matchedBy]?.[lang] ?? matchedBy },
    { label: SOURCE[lang], value: url ? hostOf(url) : '', url },
    ...sums,
  ]
  // Empty values are removed only here, so the steps above may return '' freely. The label is
  // tested for the sake of the items, whose names may be blank. A record without any text goes
  // too, though it still counted when the total was worded.
  return {
    facts: facts.filter(({ label, value }) => label && value),
    records: found.map(record => recordLine(record, lang)).filter(({ text }) => text),
  }
}

/** Without the "www." that many begin with. */
export function hostOf(url: string): string {
  return URL.canParse(url) ? new URL(url).hostname.replace(/^www\./, '') : url
}

function recordLine(record: JsonRecord, lang: RegistryLang): FoundRecord {
  const { caseNumber, number, date, instance, court, caseType, category, pledgee } = record
  // Each pair takes the first field that has text. The test is || and not ??, because scalar
  // returns '' for a missing value and the second field must then get its turn. Number 7 with a
  // date and the court Lisboa gives "7 · 02/01/2026 · Lisboa".
  const parts = [
    scalar(caseNumber) || scalar(number),
    registryDay(scalar(date), lang),
    scalar(instance) || scalar(court),
    scalar(caseType) || scalar(category),
    scalar(pledgee),
  ]
  return { text: parts.filter(Boolean).join(' · '), url: linkIn(record) }
}

/**
 * The order goes from the special formats to the plain one. A value that does not fit its format
 * falls through to scalar: money sent as the text '3' is told as "3", and a list that is no array
 * is told as a single value.
 */
function worded(value: unknown, format: Format, lang: RegistryLang): string {
  if (format === 'list' && Array.isArray(value)) return value.map(scalar).filter(Boolean).join(', ')
  if (format === 'date') return registryDay(scalar(value), lang)
  if (typeof value === 'number' && format === 'money') return registryMoney(value, lang)
  if (typeof value === 'number' && format === 'number') return registryNumber(value, lang)
  return scalar(value)
}

/** Texts and numbers count; whatever else a source sends is no value. */
function scalar(value: unknown): string {
  // Trimming turns a text of blanks into '', which the filters then treat as missing.
  if (typeof value === 'string') return value.trim()
  // Number.isFinite does not convert its argument, so true, null, objects and NaN all give ''.
  // Zero gives '0', a text that is truthy and so survives the filters.
  return Number.isFinite(value) ? String(value) : ''
}

function recordsIn(value: unknown): JsonRecord[] {
  // Texts, numbers and null are dropped before recordOf sees them. An empty object passes and is
  // counted, and only later falls out for having no text.
  return listOf(value)
    .filter(entry => typeof entry === 'object' && entry !== null)
    .map(recordOf)
}

function linkIn({ url }: JsonRecord): string | undefined {
  // The address is trimmed the same way for the check and for the result, so the text that passed
  // is the text returned. Anything else gives undefined and the record is shown without a link.
  return isRegistryUrl(scalar(url)) ? scalar(url) : undefined
}
