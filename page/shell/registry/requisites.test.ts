/*
 * Checks the wording of contract requisites from the bottom up. The first tests cover the Russian
 * declension of positions and names, the next ones the clause, rows, signature and caveats
 * composed from a report, and the last one the making of such a report from a register subject
 * that has none. One company serves as the common input; tests that need another case spread it
 * into a new object and leave the constant as it is. Expected texts are written out in full, so a
 * change to a label, a blank or the order of rows shows up here.
 */
import { expect, test } from 'vitest'
import type { RegistryProfile, RegistrySubject } from '../../../main/service/records/registry'
import { registryRequisitesReport, requisitesBlockRows, requisitesFromReport, type RequisitesReport } from './requisites'
import { fullNameGenitive, nameWithInitials, positionGenitive, titleCaseName } from './russian-genitive'

test('a position is declined up to its noun, and what follows stays', () => {
  // The adjectives before the main noun and the noun itself change, and the rest is kept: in
  // "Коммерческий директор и учредитель" the last word stays in the nominative. Words already in
  // the genitive, as after "Заместитель", must not be declined twice. Capitals become sentence
  // case and repeated spaces collapse.
  for (const [nominative, genitive] of [
    ['Генеральный директор', 'Генерального директора'],
    ['ГЕНЕРАЛЬНЫЙ ДИРЕКТОР', 'Генерального директора'],
    [' Финансовый   директор ', 'Финансового директора'],
    ['Директор по развитию', 'Директора по развитию'],
    ['Заместитель генерального директора по финансам', 'Заместителя генерального директора по финансам'],
    ['Коммерческий директор и учредитель', 'Коммерческого директора и учредитель'],
    ['Главный бухгалтер', 'Главного бухгалтера'],
    ['Ведущий специалист по закупкам', 'Ведущего специалиста по закупкам'],
    ['Член правления', 'Члена правления'],
    ['Начальник отдела продаж', 'Начальника отдела продаж'],
    ['Исполняющий обязанности генерального директора', 'Исполняющего обязанности генерального директора'],
    ['И. о. директора', 'И. о. директора'],
    ['Заведующая складом', 'Заведующей складом'],
    ['Управляющая организация', 'Управляющей организации'],
    ['Владелец', 'Владельца'],
    ['Старшая медсестра', 'Старшей медсестры'],
    ['  ', ''],
  ] as const)
    expect(positionGenitive(nominative)).toBe(genitive)
})

test('a full name is declined by the gender that it shows', () => {
  // The gender may be shown by the patronymic, the surname or the given name. It matters for
  // surnames that look alike: "Ким" stays unchanged for a woman, and "Савва" is declined beside a
  // surname that shows a man. Surnames such as "Коваленко" and "Седых" do not change, "Лев" and
  // "Пётр" change their stem, and a name in Latin letters is returned as it is.
  for (const [nominative, genitive] of [
    ['Иванов Иван Иванович', 'Иванова Ивана Ивановича'],
    ['Петрова Анна Сергеевна', 'Петровой Анны Сергеевны'],
    ['Кузьмина Мария Ильинична', 'Кузьминой Марии Ильиничны'],
    ['Смирнова Елена', 'Смирновой Елены'],
    ['Морозов Савва', 'Морозова Саввы'],
    ['Ким Ирина', 'Ким Ирины'],
    ['Коваленко Олег Петрович', 'Коваленко Олега Петровича'],
    ['Горский Игорь Олегович', 'Горского Игоря Олеговича'],
    ['Лесной Андрей Викторович', 'Лесного Андрея Викторовича'],
    ['Алиев Рашид Гусейн оглы', 'Алиева Рашида Гусейн оглы'],
    ['Седых Ольга Павловна', 'Седых Ольги Павловны'],
    ['Чайка Пётр Львович', 'Чайки Петра Львовича'],
    ['Белова Любовь Ивановна', 'Беловой Любови Ивановны'],
    ['Толстой Лев Николаевич', 'Толстого Льва Николаевича'],
    ['Иванов', 'Иванова'],
    ['Smith John', 'Smith John'],
    ['', ''],
  ] as const)
    expect(fullNameGenitive(nominative)).toBe(genitive)
  expect([nameWithInitials('Иванов Иван  Иванович'), nameWithInitials(' ')]).toEqual(['Иванов И. И.', ''])
  // Words in capitals are recased, each half of a hyphenated one separately, but a name in mixed
  // case keeps its own small and capital letters.
  expect([titleCaseName('ИВАНОВ-ПЕТРОВ ИВАН'), titleCaseName('де Ла Крус')]).toEqual(['Иванов-Петров Иван', 'де Ла Крус'])
})

/**
 * The head is written in capitals, so the expected texts also show that position and name are
 * recased.
 */
const COMPANY: RequisitesReport = {
  entity: {
    type: 'company',
    shortName: 'ООО «РОМАШКА»',
    fullName: 'Общество с ограниченной ответственностью «РОМАШКА»',
    inn: '5263179847',
    ogrn: '1025263179842',
    kpp: '526301001',
    address: 'г. Москва',
  },
  head: { name: 'ИВАНОВ ИВАН ИВАНОВИЧ', position: 'ГЕНЕРАЛЬНЫЙ ДИРЕКТОР' },
}

test('a company is named with whoever signs for it, in three languages', () => {
  const russian = requisitesFromReport(COMPANY, 'ru')
  // Position and name are both in the genitive here, and the position starts with a small letter
  // because it stands inside a sentence.
  expect(russian.preamble).toBe('ООО «РОМАШКА», в лице генерального директора Иванова Ивана Ивановича, действующего на основании Устава')
  // The four bank rows are empty because a report holds no bank details.
  expect(requisitesBlockRows(russian, 'ru').map(({ label, value }) => `${label}: ${value}`)).toEqual([
    'Полное наименование: Общество с ограниченной ответственностью «РОМАШКА»',
    'ОГРН: 1025263179842',
    'ИНН: 5263179847',
    'КПП: 526301001',
    'Юридический адрес: г. Москва',
    'Банк: ',
    'Расчётный счёт: ',
    'Корреспондентский счёт: ',
    'БИК: ',
    'Действует на основании: Устава',
    'Подпись: Генеральный директор ___________ / Иванов И. И. /',
  ])
  // This caveat belongs to Russian alone, the one language in which the name is declined.
  expect(russian.caveats).toEqual(['Склонение Ф. И. О. выполнено по правилам; проверьте окончание.'])
  const portuguese = requisitesFromReport(COMPANY, 'pt')
  // Other languages keep the nominative and the full name, also in the signature, where Russian
  // uses initials.
  expect([portuguese.preamble, portuguese.signature, portuguese.caveats]).toEqual([
    'ООО «РОМАШКА», representada por Генеральный директор Иванов Иван Иванович, agindo com base em os Estatutos',
    'Генеральный директор ___________ / Иванов Иван Иванович /',
    [],
  ])
  // German has no words of its own and falls back to English.
  expect(requisitesFromReport(COMPANY, 'de').preamble).toBe(
    'ООО «РОМАШКА», represented by Генеральный директор Иванов Иван Иванович, acting under the Charter',
  )
})

test('what the register does not know is left open', () => {
  const { entity } = COMPANY
  // With no short name the full name opens the clause as well.
  const without = requisitesFromReport({ entity: { ...entity, shortName: '', fullName: 'АО «ВЕКТОР»', kpp: null }, head: null }, 'ru')
  expect([without.preamble, without.signature]).toEqual([
    'АО «ВЕКТОР», в лице __________, действующего на основании __________',
    '__________ ___________ / __________ /',
  ])
  // The caveat about the head comes before the one about the KPP. Nothing was declined, so there
  // is no caveat about endings.
  expect(without.caveats).toEqual([
    'Руководитель в реестре не указан: подписанта и основание полномочий нужно вписать.',
    'КПП в реестре нет.',
  ])
  const signatory = requisitesFromReport({ entity, head: { name: 'Петрова Анна Сергеевна', position: null } }, 'ru')
  // Without a position the clause goes straight to the name, and the signature starts at the
  // stroke with no space before it. The feminine participle follows from the name.
  expect([signatory.preamble, signatory.signature]).toEqual([
    'ООО «РОМАШКА», в лице Петровой Анны Сергеевны, действующей на основании Устава',
    '___________ / Петрова А. С. /',
  ])
})

test('an entrepreneur signs in his own name', () => {
  const entity = { ...COMPANY.entity, type: 'entrepreneur', shortName: null, fullName: 'КУЗЬМИНА МАРИЯ ИЛЬИНИЧНА', kpp: null }
  // The report has no head, since the entrepreneur's own name supplies the signatory.
  const { preamble, rows, signature, caveats } = requisitesFromReport({ entity, head: null }, 'ru')
  expect([preamble, signature]).toEqual([
    'Индивидуальный предприниматель Кузьмина Мария Ильинична, в лице Кузьминой Марии Ильиничны, ' +
      'действующей на основании свидетельства о государственной регистрации',
    'Индивидуальный предприниматель ___________ / Кузьмина М. И. /',
  ])
  // The second row keeps its place but is labelled ОГРНИП. There is no KPP row and no complaint
  // about it, so the one caveat is that on declension.
  expect([rows[1]!.label, rows.some(({ key }) => key === 'kpp'), caveats.length]).toEqual(['ОГРНИП', false, 1])
})

test('a subject without a report has its requisites from the register', () => {
  // The numbers are split between the two objects: the tax number comes from the profile, the
  // registration number from the subject. The profile's name also wins over the subject's.
  const profile = { name: 'ООО «А»', taxId: '1', heads: [{ name: 'Иванов Иван', position: 'Директор', taxId: '2' }] } as RegistryProfile
  const subject = { kind: 'organization', name: 'А', taxId: null, regNumber: '3', profile, report: null } as RegistrySubject
  expect(registryRequisitesReport(subject, 'ru')).toEqual({
    entity: { type: 'company', fullName: 'ООО «А»', shortName: 'ООО «А»', inn: '1', ogrn: '3', kpp: null, address: null },
    head: { name: 'Иванов Иван', position: 'Директор' },
  })
  // The profile still lists a head, but it is ignored for an entrepreneur.
  expect(registryRequisitesReport({ ...subject, kind: 'entrepreneur' }, 'ru')?.head).toBeNull()
  expect([registryRequisitesReport(subject, 'pt'), registryRequisitesReport({ ...subject, kind: 'person' }, 'ru')]).toEqual([
    undefined,
    undefined,
  ])
})
