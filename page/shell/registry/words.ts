// The registers' own words. They are shown in the language of the register, whatever the program speaks.

import type { CounterpartySubjectKind } from '../../../common/service-input'
import type { RegistrySeverity } from '../../../main/service/records/registry'
import type { Tone } from '../patterns'

export type RegistryLang = 'ru' | 'pt'

type Word = Readonly<Record<RegistryLang, string>>
/** Services of later versions may know more words than these. */
type Words = Readonly<Partial<Record<string, Word>>>

export const SUBJECT_KIND_WORDS: Readonly<Record<CounterpartySubjectKind, Word>> = {
  organization: { ru: 'Организация', pt: 'Empresa' },
  entrepreneur: { ru: 'ИП', pt: 'Empresário em nome individual' },
  person: { ru: 'Физлицо', pt: 'Pessoa singular' },
}

export const SEVERITY_WORDS: Readonly<Record<RegistrySeverity, Word>> = {
  stop: { ru: 'Стоп-фактор', pt: 'Impeditivo' },
  high: { ru: 'Существенный риск', pt: 'Risco relevante' },
  info: { ru: 'К сведению', pt: 'Para conhecimento' },
}

export const SEVERITY_TONES: Readonly<Record<RegistrySeverity, Tone>> = { stop: 'bad', high: 'warn', info: 'muted' }

/** "not-run" stands for a check without a status. */
export const CHECK_STATUS_WORDS = {
  queued: { ru: 'В очереди', pt: 'Em fila' },
  running: { ru: 'Выполняется', pt: 'Em curso' },
  done: { ru: 'Готово', pt: 'Concluída' },
  failed: { ru: 'Ошибка проверки', pt: 'Erro na verificação' },
  unavailable: { ru: 'Источник не ответил', pt: 'A fonte não respondeu' },
  'not-run': { ru: 'Не запускалась', pt: 'Não executada' },
} as const satisfies Words

export const CHECK_RESULT_WORDS = {
  found: { ru: 'есть записи', pt: 'há registos' },
  'not-found': { ru: 'записей нет', pt: 'sem registos' },
} as const satisfies Words

export const COMPANY_SIZE_WORDS: Words = {
  'very-large': { ru: 'Крупнейшая', pt: 'Muito grande' },
  large: { ru: 'Крупная', pt: 'Grande' },
  medium: { ru: 'Средняя', pt: 'Média' },
  small: { ru: 'Малая', pt: 'Pequena' },
}

const SUBJECT_STATUSES: Readonly<Partial<Record<string, Word & { tone: Tone }>>> = {
  stop: { ru: 'Стоп-фактор', pt: 'Impeditivo', tone: 'bad' },
  high: { ru: 'Существенный риск', pt: 'Risco relevante', tone: 'bad' },
  info: { ru: 'Есть сведения к учёту', pt: 'Informação a considerar', tone: 'warn' },
  clean: { ru: 'Существенных рисков не выявлено', pt: 'Sem riscos relevantes identificados', tone: 'ok' },
  pending: { ru: 'Идёт проверка', pt: 'Verificação em curso', tone: 'muted' },
  unavailable: { ru: 'Неполная проверка', pt: 'Verificação incompleta', tone: 'warn' },
  'not-checked': { ru: 'Не проверялось', pt: 'Não verificado', tone: 'muted' },
}

const UNKNOWN_STATUS = { ru: 'Статус не раскрыт', pt: 'Estado desconhecido', tone: 'muted' } as const

const PROFILE_STATUSES: Readonly<Partial<Record<string, Word & { tone: Tone }>>> = {
  active: { ru: 'Действует', pt: 'Ativa', tone: 'ok' },
  reorganizing: { ru: 'Реорганизация', pt: 'Em reorganização', tone: 'warn' },
  liquidating: { ru: 'Ликвидация', pt: 'Em liquidação', tone: 'bad' },
  insolvency: { ru: 'Банкротство', pt: 'Insolvência', tone: 'bad' },
  inactive: { ru: 'Деятельность приостановлена', pt: 'Inativa', tone: 'warn' },
  ceased: { ru: 'Деятельность прекращена', pt: 'Extinta', tone: 'bad' },
}

const MISSING_WORDS: Words = {
  inn: { ru: 'ИНН', pt: 'NIF' },
  fullName: { ru: 'ФИО', pt: 'nome completo' },
  birthDate: { ru: 'дата рождения', pt: 'data de nascimento' },
  passport: { ru: 'паспорт', pt: 'documento de identificação' },
  innOrFullName: { ru: 'ИНН или ФИО', pt: 'NIF ou nome completo' },
  taxId: { ru: 'ИНН', pt: 'NIF' },
  certidao: {
    ru: 'выписка certidão permanente (загрузите её в досье)',
    pt: 'certidão permanente (carregue-a no dossiê)',
  },
}
const OTHER_MISSING: Word = { ru: 'сведения о субъекте', pt: 'dados do sujeito' }

/** Russian checks have no Portuguese name: their registers are Russian. */
const CHECK_LABELS: Readonly<Partial<Record<string, { ru: string; pt?: string }>>> = {
  org_registry: { ru: 'Сведения ЕГРЮЛ: статус, руководители, учредители, недоимка' },
  ip_registry: { ru: 'Сведения ЕГРИП: статус предпринимателя' },
  person_companies: { ru: 'Связанные компании (ФНС)' },
  account_blocks: { ru: 'Блокировки счетов (ФНС)' },
  fssp_legal: { ru: 'Исполнительные производства (ФССП)' },
  fssp_person: { ru: 'Исполнительные производства (ФССП)' },
  bankruptcy: { ru: 'Банкротство (Федресурс)' },
  bankruptcy_person: { ru: 'Банкротство гражданина (Федресурс)' },
  arbitration: { ru: 'Арбитражные дела в роли ответчика' },
  arbitration_bankruptcy: { ru: 'Дела о банкротстве в арбитраже' },
  inoagent: { ru: 'Реестр иностранных агентов (Минюст)' },
  inoagent_person: { ru: 'Реестр иностранных агентов (Минюст)' },
  fedsfm_entity: { ru: 'Перечень террористов и экстремистов (Росфинмониторинг)' },
  fedsfm_person: { ru: 'Перечень террористов и экстремистов (Росфинмониторинг)' },
  person_invalid_inn: { ru: 'Действительность ИНН (ФНС)' },
  person_inn: { ru: 'ИНН по паспорту (ФНС)' },
  npd_status: { ru: 'Статус самозанятого (ФНС)' },
  passport: { ru: 'Действительность паспорта (МВД)' },
  wanted: { ru: 'Федеральный розыск (МВД)' },
  company_report: { ru: 'Отчёт о контрагенте: риски, суды, финансы, госзакупки, связи' },
  person_courts: { ru: 'Дела в судах общей юрисдикции' },
  pledges: { ru: 'Залоги в реестре уведомлений' },
  pt_company: { ru: 'Сведения о компании (торговый реестр Португалии)', pt: 'Dados da empresa (registo comercial)' },
  pt_vies: { ru: 'Номер НДС в VIES', pt: 'Número de IVA no VIES (Comissão Europeia)' },
  pt_insolvency: { ru: 'Несостоятельность (Portal Citius)', pt: 'Insolvência e revitalização (Portal Citius)' },
  pt_certidao: { ru: 'Выписка торгового реестра (certidão permanente)', pt: 'Certidão permanente do registo comercial' },
}
const OTHER_CHECK: Word = { ru: 'Проверка по реестру', pt: 'Verificação no registo' }

/** The code itself, when a later service sends one that has no word here. */
export function registryWord(words: Words, code: string, lang: RegistryLang): string {
  return words[code]?.[lang] ?? code
}

export function subjectStatusWord(status: string, lang: RegistryLang): string {
  return SUBJECT_STATUSES[status]?.[lang] ?? status
}

export function subjectStatusTone(status: string): Tone {
  return SUBJECT_STATUSES[status]?.tone ?? 'muted'
}

export function profileStatusWord(status: string, lang: RegistryLang): string {
  return (PROFILE_STATUSES[status] ?? UNKNOWN_STATUS)[lang]
}

export function profileStatusTone(status: string): Tone {
  return (PROFILE_STATUSES[status] ?? UNKNOWN_STATUS).tone
}

export function checkLabel(code: string, lang: RegistryLang): string {
  return CHECK_LABELS[code]?.[lang] ?? CHECK_LABELS[code]?.ru ?? OTHER_CHECK[lang]
}

/** What a check must know of the subject before it can run. */
export function missingWord(key: string, lang: RegistryLang): string {
  return (MISSING_WORDS[key] ?? OTHER_MISSING)[lang]
}
