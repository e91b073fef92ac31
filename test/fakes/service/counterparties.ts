// Quick checks of Russian companies. A company that was checked today is answered from memory.

import type { CounterpartyReport } from '../../../main/service/records/counterparty-report'
import type { Firm, ServiceUser } from './firm'
import { limitsOf, spend } from './registry'
import type { StoredCheck } from './registry-records'
import { demand, refuse, type Routes } from './routes'

const PATH = '/api/office/counterparty'

/** What a brief check leaves out. */
const FULL_FIELDS = ['finances', 'enforcements', 'legalCases', 'courtCards', 'contracts', 'inspections', 'fedresurs', 'graph']

export const COUNTERPARTY_ROUTES: Routes = {
  [`POST ${PATH}/search`]: ({ body }, firm) => {
    const { query } = body as { query: string }
    demand(query.trim().length >= 2, 'a query')
    const found = reportsOf(firm).filter(({ entity: { fullName, shortName, inn } }) =>
      `${fullName} ${shortName} ${inn}`.toLowerCase().includes(query.trim().toLowerCase()),
    )
    return { items: found.map(({ entity: { shortName, fullName, inn, ogrn } }) => ({ name: shortName ?? fullName, inn, ogrn })) }
  },
  [`POST ${PATH}/check`]: ({ user, body }, firm) => {
    const { inn, ogrn, level, projectUuid, refresh } = body as Record<string, unknown>
    demand((inn ?? ogrn) && [inn, ogrn].every(number => number === undefined || /^\d+$/.test(number as string)), 'a number')
    demand(['brief', 'full'].includes(level as string) && typeof refresh === 'boolean', 'a level, and whether to check anew')
    demand(projectUuid === undefined || firm.projectsOf(user).some(({ uuid }) => uuid === projectUuid), 'a project of the user')
    const report = reportsOf(firm).find(({ entity }) => entity.inn === inn || entity.ogrn === ogrn) ?? refuse(404, 'not_found')
    const isOfToday = (check: StoredCheck): boolean =>
      check.report.entity === report.entity && check.report.level === level && check.createdAt.slice(0, 10) === firm.now().slice(0, 10)
    const known = refresh ? undefined : checksOf(firm, user).find(isOfToday)
    if (known) return { report: known.report, createdAt: known.createdAt, reused: true, limits: limitsOf(firm) }
    spend(firm)
    const createdAt = firm.now()
    const check = { id: firm.newId(), ownerId: user.id, createdAt, report: { ...atLevel(report, level as 'brief'), checkedAt: createdAt } }
    firm.checks.push(check)
    return { report: check.report, createdAt, reused: false, limits: limitsOf(firm) }
  },
  [`GET ${PATH}/history`]: ({ user, query }, firm) => {
    const limit = Number(query.get('limit'))
    demand(limit >= 1 && limit <= 100, 'a limit from 1 to 100')
    const entries = checksOf(firm, user).map(({ id, createdAt, report: { entity, level, risk } }) => {
      const { shortName, fullName, inn, ogrn, status } = entity
      return { id, name: shortName ?? fullName, inn, ogrn, level, status, riskOverall: risk?.overall ?? null, createdAt }
    })
    return { items: entries.toReversed().slice(0, limit) }
  },
  [`GET ${PATH}/history/:id`]: ({ user, params }, firm) => {
    const { report, createdAt } = checksOf(firm, user).find(({ id }) => id === Number(params.id)) ?? refuse(404, 'not_found')
    return { report, createdAt }
  },
  [`GET ${PATH}/limits`]: (_, firm) => limitsOf(firm),
}

function reportsOf(firm: Firm): CounterpartyReport[] {
  return firm.companies.flatMap(({ report }) => report ?? [])
}

function checksOf(firm: Firm, { id }: ServiceUser): StoredCheck[] {
  return firm.checks.filter(({ ownerId }) => ownerId === id)
}

function atLevel(report: CounterpartyReport, level: CounterpartyReport['level']): CounterpartyReport {
  const isKept = ([name]: [string, unknown]): boolean => level === 'full' || !FULL_FIELDS.includes(name)
  return { ...(Object.fromEntries(Object.entries(report).filter(isKept)) as unknown as CounterpartyReport), level }
}
