// What every screen of the service is made of: the view with its head, search field, notices, badges, and the block that stands where a
// list would be.

import { Search, type LucideIcon } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { useI18n } from '../../strings'
import { Button, TextField } from '../../ui'
import { useAccount } from '../account/account'
import './section-view.css'

export interface SectionViewProps {
  title: string
  subtitle?: string
  /** Leads back to where this view was opened. */
  back?: ReactNode
  /** At the right of the head. */
  actions?: ReactNode
  /** Stands with the head while the rest scrolls: search, notices. */
  tools?: ReactNode
  children?: ReactNode
}

export function SectionView({ title, subtitle, back, actions, tools, children }: SectionViewProps) {
  return (
    <div className="section-view">
      <header className="section-head">
        <div>
          {back}
          <h1>{title}</h1>
          {subtitle && <p>{subtitle}</p>}
        </div>
        {actions && <div className="section-actions">{actions}</div>}
      </header>
      {tools && <div className="section-tools">{tools}</div>}
      <div className="section-scroll">{children}</div>
    </div>
  )
}

export function SearchField({ className = '', ...rest }: ComponentProps<'input'>) {
  return (
    <div className={`section-search ${className}`}>
      <Search size={16} aria-hidden />
      <TextField type="search" {...rest} />
    </div>
  )
}

/** `alert`: something that the user did has failed. */
export function Notice({ tone, children }: { tone: 'info' | 'alert'; children: ReactNode }) {
  return (
    <p className="section-notice" data-tone={tone} role={tone === 'alert' ? 'alert' : 'status'}>
      {children}
    </p>
  )
}

export function Badge({ tone, children }: { tone: 'muted' | 'busy' | 'danger' | 'warning' | 'success'; children: ReactNode }) {
  return (
    <span className="section-badge" data-tone={tone}>
      {children}
    </span>
  )
}

export function EmptyBlock({ icon: Icon, text, children }: { icon: LucideIcon; text: string; children?: ReactNode }) {
  return (
    <div className="section-block">
      <span aria-hidden>
        <Icon />
      </span>
      <p>{text}</p>
      {children}
    </div>
  )
}

/** The whole screen for somebody who has not signed in. */
export function SignedOutView({ title, icon, hint }: { title: string; icon: LucideIcon; hint: string }) {
  const { t } = useI18n()
  const { requestSignIn } = useAccount()
  return (
    <SectionView title={title}>
      <EmptyBlock icon={icon} text={hint}>
        <Button look="primary" onClick={requestSignIn}>
          {t('ktSignIn')}
        </Button>
      </EmptyBlock>
    </SectionView>
  )
}
