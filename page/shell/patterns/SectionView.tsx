// What every screen of the service is made of: the view with its head, search field, notices, badges, and the block that stands where a
// list would be. `SectionView` is for one long list, `PageView` for cards below each other.

import { Search, type LucideIcon } from 'lucide-react'
import { useEffect, useRef, type ComponentProps, type ReactNode } from 'react'
import { useI18n } from '../strings'
import { Button, TextField } from '../../ui'
import { useAccount } from '../account/account'
import './section-view.css'

/** `ok` speaks for something, `bad` against it, `warn` wants to be looked at, `muted` is neutral or unknown. */
export type Tone = 'bad' | 'warn' | 'ok' | 'muted'

interface HeadProps {
  title: string
  subtitle?: ReactNode
  /** Leads back to where this view was opened. */
  back?: ReactNode
  /** At the right of the head. */
  actions?: ReactNode
  /** The view has opened in the place of something else, so its title takes the focus. */
  takesFocus?: boolean
}

export interface SectionViewProps extends HeadProps {
  /** Stands with the head while the rest scrolls: search, notices. */
  tools?: ReactNode
  /** What the user looks for: the first that is found comes into sight. */
  query?: string
  children?: ReactNode
}

export function SectionView({ tools, query, children, ...head }: SectionViewProps) {
  const rows = useRef<HTMLDivElement>(null)
  useEffect(() => {
    rows.current!.scrollTop = 0
  }, [query])
  return (
    <div className="section-view">
      <Head {...head} />
      {tools && <div className="section-tools">{tools}</div>}
      <div ref={rows} className="section-scroll">
        {children}
      </div>
    </div>
  )
}

export interface PageViewProps extends HeadProps {
  /** Stay in sight while the page scrolls: what they answer may be far below them. */
  notices?: ReactNode
  isBusy?: boolean
  children?: ReactNode
}

export function PageView({ notices, isBusy, children, ...head }: PageViewProps) {
  return (
    <div className="page-view" aria-busy={isBusy}>
      <Head {...head} />
      {notices && <div className="page-notices">{notices}</div>}
      {children}
    </div>
  )
}

function Head({ title, subtitle, back, actions, takesFocus = false }: HeadProps) {
  const heading = useRef<HTMLHeadingElement>(null)
  useEffect(() => {
    if (takesFocus) heading.current!.focus()
  }, [takesFocus])
  return (
    <header className="section-head">
      <div>
        {back}
        <h1 ref={heading} tabIndex={takesFocus ? -1 : undefined} dir="auto">
          {title}
        </h1>
        {subtitle && <p>{subtitle}</p>}
      </div>
      {actions && <div className="section-actions">{actions}</div>}
    </header>
  )
}

export function BackButton({ onBack, children }: { onBack: () => void; children: ReactNode }) {
  return (
    <button type="button" className="section-back" onClick={onBack}>
      ‹ {children}
    </button>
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

/** `lang`: of a word that is not in the page's own language. */
export function Badge({ tone, lang, children }: { tone: Tone | 'busy'; lang?: string; children: ReactNode }) {
  return (
    <span className="section-badge" data-tone={tone} lang={lang}>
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
