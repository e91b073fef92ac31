// Companies of both countries, made up, with every kind of finding that the screens show.

import type { CounterpartyReport } from '../../../main/service/records/counterparty-report'
import type { RegistryFinanceYear, RegistryProfile, RegistrySection } from '../../../main/service/records/registry'
import type { KnownCompany } from './registry-records'

/**
 * Holds made-up companies as ready records: three Portuguese ones built by portuguese(), then a
 * Russian organization and a Russian entrepreneur written out around profileOf. The list is built
 * while the module loads, which works because the helpers below are hoisted function declarations;
 * as const arrows they would not exist yet. Order matters to fillExampleFirm, which finishes the
 * checks of the first two Portuguese companies and leaves the third one's open. The publications
 * section holds 45 rows under a total of 61, so a total may exceed the rows at hand.
 */
export const EXAMPLE_COMPANIES: readonly KnownCompany[] = [
  portuguese({
    profile: {
      name: 'Lusitânia Têxteis, S.A.',
      fullName: 'Lusitânia Têxteis – Fiação e Tecelagem, S.A.',
      taxId: '509123473',
      regNumber: 'PTCRC.509123473',
      status: 'insolvency',
      statusText: 'Em processo de insolvência',
      legalForm: 'Sociedade anónima',
      shareCapital: 250_000,
      registeredAt: '2009-11-23',
      address: 'Rua da Fábrica 112, 4835-157 Guimarães',
      region: 'Braga, Guimarães',
      activity: '13202 Tecelagem de fio do tipo algodão',
      secondaryActivities: ['46410 Comércio por grosso de têxteis'],
      companySize: 'medium',
      employees: 84,
      taxArrears: 312_450.18,
      vatValid: false,
      heads: [{ name: 'Rui Manuel Fontes', position: 'Presidente do conselho de administração', taxId: null }],
      founders: [{ name: 'Fontes & Filhos, SGPS, Lda.', sharePercent: 62.5, taxId: '504771906' }],
      finances: [yearOf(2025, 4_120_300, -812_000), yearOf(2024, 6_904_112, -230_450), yearOf(2023, 7_310_000, 41_200)],
    },
    findings: [
      {
        checkCode: 'pt_insolvency',
        severity: 'stop',
        title: 'Declaração de insolvência',
        needsManual: false,
        evidence: {
          caseNumber: '1873/26.4T8GMR',
          date: '2026-09-14',
          instance: 'Tribunal Judicial da Comarca de Braga, Juízo de Comércio de Guimarães',
          matchedBy: 'inn',
          url: 'https://www.citius.mj.pt/portal/consultas/ConsultasCire.aspx',
        },
      },
      {
        checkCode: 'pt_vies',
        severity: 'high',
        title: 'Número de IVA inválido no VIES',
        needsManual: false,
        evidence: { vatCode: 'PT509123473', dateInvalid: '2026-09-30', url: 'https://ec.europa.eu/taxation_customs/vies/' },
      },
      {
        checkCode: 'pt_company',
        severity: 'info',
        title: 'Capital próprio negativo',
        needsManual: false,
        evidence: { year: 2025, equity: -1_204_300 },
      },
    ],
    sections: [
      {
        id: 'pt_publications',
        title: 'Publicações do registo comercial',
        note: 'Atos publicados desde 2009',
        sourceUrl: 'https://publicacoes.mj.pt.justica.gov.pt/',
        columns: [
          { key: 'date', label: 'Data', numeric: false },
          { key: 'act', label: 'Ato', numeric: false },
        ],
        rows: Array.from({ length: 45 }, (_, index) => ({
          key: `p${index}`,
          cells: {
            date: { text: `${String(28 - (index % 28)).padStart(2, '0')}/06/${2026 - Math.floor(index / 3)}`, url: null },
            act: { text: index % 3 ? 'Prestação de contas individual' : 'Alteração ao contrato de sociedade', url: null },
          },
        })),
        total: 61,
      },
    ],
  }),
  portuguese({
    profile: {
      name: 'Atlântico Logística, Lda.',
      fullName: 'Atlântico Logística e Transportes, Lda.',
      taxId: '513881026',
      regNumber: 'PTCRC.513881026',
      status: 'active',
      legalForm: 'Sociedade por quotas',
      shareCapital: 50_000,
      registeredAt: '2015-03-02',
      address: 'Avenida do Porto de Leixões 8, 4450-208 Matosinhos',
      activity: '49410 Transportes rodoviários de mercadorias',
      companySize: 'small',
      employees: 23,
      taxArrears: 0,
      vatValid: true,
      heads: [{ name: 'Inês Castro Leal', position: 'Gerente', taxId: null }],
      finances: [yearOf(2025, 2_410_000, 186_300), yearOf(2024, 2_105_800, 120_000)],
    },
  }),
  portuguese({
    profile: {
      name: 'Vinhas do Douro Alto, Unipessoal, Lda.',
      fullName: 'Vinhas do Douro Alto, Unipessoal, Lda.',
      taxId: '516208330',
      regNumber: 'PTCRC.516208330',
      status: 'active',
      registeredAt: '2020-07-17',
      address: 'Quinta do Vale 3, 5085-060 Pinhão',
      activity: '11021 Produção de vinhos comuns e licorosos',
    },
    silentChecks: ['pt_insolvency'],
  }),
  {
    country: 'ru',
    kind: 'organization',
    profile: profileOf({
      name: 'ООО «Северная логистика»',
      fullName: 'Общество с ограниченной ответственностью «Северная логистика»',
      taxId: '7708123450',
      regNumber: '1157746123457',
      kpp: '770801001',
      status: 'active',
      shareCapital: 10_000,
      registeredAt: '2015-02-11',
      address: '107078, г. Москва, ул. Садовая-Спасская, д. 20, стр. 1',
      activity: '49.41 Деятельность автомобильного грузового транспорта',
      employees: 41,
      taxArrears: 18_240,
      heads: [{ name: 'Белов Артём Игоревич', position: 'Генеральный директор', taxId: '770123456703' }],
      founders: [{ name: 'Белов Артём Игоревич', sharePercent: 100, taxId: '770123456703' }],
      finances: [yearOf(2025, 212_400_000, 9_100_000), yearOf(2024, 180_200_000, 12_400_000)],
    }),
    findings: [
      ...['А40-118204/26', 'А40-97311/26', 'А41-5520/25', 'А56-71190/25', 'А40-3308/25'].map((number, index) => ({
        checkCode: 'arbitration',
        severity: 'high' as const,
        title: `Иск о взыскании задолженности, дело ${number}`,
        needsManual: index === 4,
        evidence: { caseNumber: number, sum: 1_250_000 + index * 310_500.5, url: 'https://kad.arbitr.ru/' },
      })),
      {
        checkCode: 'fssp_legal',
        severity: 'info',
        title: 'Исполнительные производства',
        needsManual: false,
        evidence: { openCount: 2, openSum: 184_300, completedCount: 7, completedSum: 902_000 },
      },
    ],
    silentChecks: ['account_blocks'],
    sections: [],
    report: russianReport(),
  },
  {
    country: 'ru',
    kind: 'entrepreneur',
    profile: profileOf({
      name: 'ИП Орлова Мария Сергеевна',
      taxId: '770123456703',
      regNumber: '319774600123453',
      status: 'active',
      registeredAt: '2019-10-04',
    }),
    findings: [],
    silentChecks: [],
    sections: [],
    report: null,
  },
]

/**
 * Name and tax number are the least a company must state; profileOf fills in whatever else is left
 * out.
 */
type Profile = Partial<RegistryProfile> & { name: string; taxId: string }

/**
 * Lets an entry state only what sets it apart. Country, kind, findings, silent checks and report
 * have defaults that the entry may replace, while sections and profile are worked out here and
 * cannot be replaced as they stand.
 */
function portuguese(company: Partial<Omit<KnownCompany, 'profile'>> & { profile: Profile }): KnownCompany {
  // The profile is taken out of the rest because it is still partial and must pass through
  // profileOf first.
  const { profile, ...rest } = company
  // Sections come after the spread so that the entry's own are joined to the accounts instead of
  // replacing them. The first company thus gets accounts and publications, the second accounts
  // only, and the third, without finances, no section. An empty finances list would still count as
  // given and yield a table without rows.
  return {
    country: 'pt',
    kind: 'organization',
    findings: [],
    silentChecks: [],
    report: null,
    ...rest,
    sections: [...(profile.finances ? [accountsOf(profile.finances)] : []), ...(rest.sections ?? [])],
    profile: profileOf(profile),
  }
}

/**
 * Completes a profile so that every field is present: null for a single value that is not known,
 * an empty list where there are several. Zero is kept apart from null: the second Portuguese
 * company has taxArrears 0, the third has null. Known values are spread last and win, so an
 * explicit undefined would wipe out a default.
 */
function profileOf(known: Profile): KnownCompany['profile'] {
  return {
    fullName: null,
    status: 'unknown',
    statusText: null,
    regNumber: null,
    kpp: null,
    lei: null,
    registeredAt: null,
    address: null,
    region: null,
    activity: null,
    secondaryActivities: [],
    companySize: null,
    employees: null,
    taxArrears: null,
    taxRegimes: [],
    vatValid: null,
    taxAuthorityName: null,
    taxAuthorityAddress: null,
    identifiers: [],
    phones: [],
    emails: [],
    website: null,
    heads: [],
    founders: [],
    finances: [],
    ...known,
  }
}

/**
 * Derives the balance figures from revenue so that an entry needs only three numbers. Revenue of
 * 2,410,000 with a profit of 186,300 gives assets of 1,928,000 and equity of 482,000 + 186,300 =
 * 668,300. A loss is a negative profit and lowers equity, below zero once it exceeds a fifth of
 * the revenue.
 */
function yearOf(year: number, revenue: number, profit: number): RegistryFinanceYear {
  return { year, revenue, profit, assets: Math.round(revenue * 0.8), equity: Math.round(revenue * 0.2) + profit, employees: null }
}

/**
 * Turns the years of a profile into a table section, in the order given, which in the entries
 * above is newest first. Assets, equity and employees are not shown in it.
 */
function accountsOf(finances: readonly RegistryFinanceYear[]): Omit<RegistrySection, 'rowCount'> {
  // Each key has to match a cell key in the rows below; a new column needs its value added there
  // as well.
  const columns = [
    { key: 'year', label: 'Ano', numeric: false },
    { key: 'revenue', label: 'Volume de negócios', numeric: true },
    { key: 'profit', label: 'Resultado líquido', numeric: true },
  ]
  // The year serves as the row's key, so a year must not occur twice in one profile. Values become
  // bare digits without grouping, such as "4120300" or "-812000", in the numeric columns too.
  const rows = finances.map(({ year, revenue, profit }) => ({
    key: String(year),
    cells: Object.fromEntries(Object.entries({ year, revenue, profit }).map(([key, value]) => [key, { text: String(value), url: null }])),
  }))
  // All rows are at hand, so the total is simply their number.
  return { id: 'pt_finances', title: 'Contas anuais', note: null, sourceUrl: null, columns, rows, total: rows.length }
}

/**
 * The report for the Russian organization, written out by hand. It repeats figures of that
 * company's profile and findings, such as 41 employees, arrears of 18,240 and two open enforcement
 * cases over 184,300, and nothing ties the copies together: change one and the other has to
 * follow. Its balance figures are set here and do not come from yearOf. Of the five court cases
 * among the findings, only the first is listed, with the same claim of 1,250,000.
 */
function russianReport(): CounterpartyReport {
  return {
    entity: {
      type: 'company',
      fullName: 'Общество с ограниченной ответственностью «Северная логистика»',
      shortName: 'ООО «Северная логистика»',
      inn: '7708123450',
      ogrn: '1157746123457',
      kpp: '770801001',
      status: 'active',
      regDate: '2015-02-11',
      address: '107078, г. Москва, ул. Садовая-Спасская, д. 20, стр. 1',
      okved: '49.41 Деятельность автомобильного грузового транспорта',
      charterCapital: 10_000,
      contacts: { phones: ['+7 495 000-00-00'], emails: ['office@severlog.example'], website: 'severlog.example' },
    },
    level: 'full',
    checkedAt: '',
    head: { name: 'Белов Артём Игоревич', position: 'Генеральный директор' },
    founders: [{ name: 'Белов Артём Игоревич', sharePercent: 100 }],
    licenses: [],
    employees: 41,
    registries: ['Rsmp'],
    risk: { overall: 'attention', indexes: [{ label: 'Индекс платёжной дисциплины', level: 'medium' }] },
    factors: [
      { type: null, name: 'Арбитраж в роли ответчика', description: 'Пять дел за последние два года', score: 'attention' },
      { type: null, name: 'Выручка растёт', description: null, score: 'positive' },
    ],
    recommendation: 'Работать можно; запросите подтверждение оплаты по открытым делам.',
    taxArrears: { total: 18_240, year: 2025, items: [{ name: 'Транспортный налог', total: 18_240 }] },
    bailiffs: { openCount: 2, openSum: 184_300, completedCount: 7, completedSum: 902_000 },
    finances: [{ year: 2025, revenue: 212_400_000, profit: 9_100_000, assets: 88_000_000, liabilities: 51_000_000 }],
    enforcements: null,
    legalCases: [
      { number: 'А40-118204/26', date: '2026-05-19', court: 'Арбитражный суд города Москвы', role: 'defendant', claim: 1_250_000 },
    ],
    courtCards: null,
    contracts: [],
    inspections: [{ from: '2025-04-02', authority: 'Ространснадзор', kind: 'Плановая', result: null, violations: false }],
    graph: null,
    sources: [{ status: 'ok' }, { status: 'error' }, { status: 'disabled' }],
    missing: ['pledges'],
  }
}
