// Small pieces that the list, the dossier and the quick check share.

import { isRegistryUrl } from '../../../common/service-input'
import type { CounterpartyReport } from '../../../main/service/records/counterparty-report'
import type { RegistryLimits } from '../../../main/service/records/limits'
import type { RegistrySubject } from '../../../main/service/records/registry'
import type { ReactNode } from 'react'
import { useI18n } from '../strings'
import type { Tone } from '../patterns'
import './parts.css'

/** How many checks are left, where an end is stated. */
export function QuotaLine({ limits }: { limits: RegistryLimits }) {
  const { t } = useI18n()
  const { limit, used, available } = limits
  if (!available) return <p className="quota-line quota-spent">{t('ktRgExhausted')}</p>
  return limit !== null && <p className="quota-line">{t('ktRgRemaining', { n: Math.max(0, limit - used) })}</p>
}

/** The open flags of a subject. Inline, so that they can stand in a button. */
export function Counters({ counts: { stop, high, info } }: { counts: RegistrySubject['openFlags'] }) {
  const { t } = useI18n()
  return (
    <span className="flag-counters">
      <span data-tone={stop > 0 ? 'bad' : 'muted'}>{t('ktRgCountStop', { n: stop })}</span>{' '}
      <span data-tone={high > 0 ? 'warn' : 'muted'}>{t('ktRgCountHigh', { n: high })}</span>{' '}
      <span data-tone={info > 0 ? undefined : 'muted'}>{t('ktRgCountInfo', { n: info })}</span>
    </span>
  )
}

export interface FactorListProps {
  title?: string
  tone: Tone
  factors: readonly { name: string; description: string | null }[]
}

/** What speaks for a company or against it. Nothing without factors. */
export function FactorList({ title, tone, factors }: FactorListProps) {
  if (factors.length === 0) return null
  return (
    <div className="factors">
      {title && <h3>{title}</h3>}
      <ul data-tone={tone}>
        {factors.map(({ name, description }, index) => (
          <li key={index}>
            {name}
            {description && <small>{description}</small>}
          </li>
        ))}
      </ul>
    </div>
  )
}

/** Who is tied to whom, and how. */
export function Relations({ graph: { nodes, edges }, shown }: { graph: NonNullable<CounterpartyReport['graph']>; shown: number }) {
  const labels = new Map(nodes.map(({ id, label }) => [id, label]))
  return (
    <ul>
      {edges.slice(0, shown).map(({ from, to, role }, index) => (
        <li key={index}>
          {labels.get(from) || from} <span aria-hidden>→</span> <span className="form-note">{role}</span> <span aria-hidden>→</span>{' '}
          {labels.get(to) || to}
        </li>
      ))}
    </ul>
  )
}

export interface SourceLinkProps {
  url: string | null | undefined
  label?: string
  tip?: string
  children: ReactNode
}

/** Opens the page of a public register in the browser. Other addresses are no links: the text stands alone. */
export function SourceLink({ url, label, tip, children }: SourceLinkProps) {
  if (!isRegistryUrl(url)) return children
  return (
    <button type="button" className="source-link" aria-label={label} data-tip={tip} onClick={() => void kestroRegistry.openUrl(url!)}>
      {children}
    </button>
  )
}
