// The way to the lists, the service's sections, the local projects and the account.

import type { ReactNode } from 'react'
import { brandProductName } from '../../../common'
import { useI18n } from '../strings'
import { AccountEntry } from '../account/AccountEntry'
import { BrandMark } from '../BrandMark'
import { SideEntry } from '../SideEntry'
import { SECTIONS } from './sections'
import './sidebar.css'

export interface SidebarProps {
  /** None is marked while a project is shown. */
  currentId?: string
  counts: Readonly<Partial<Record<string, number>>>
  onOpen: (sectionId: string) => void
  /** The project panel. */
  children: ReactNode
}

export function Sidebar({ currentId, counts, onOpen, children }: SidebarProps) {
  const { t, lang } = useI18n()
  return (
    <nav className="sidebar">
      <div className="sidebar-brand">
        <BrandMark sizePx={22} />
        <span>{brandProductName(lang)}</span>
      </div>
      <ul className="sidebar-sections">
        {SECTIONS.map(({ id, title, icon }) => (
          <li key={id}>
            <SideEntry icon={icon} text={t(title)} count={counts[id]} isCurrent={id === currentId} onOpen={() => onOpen(id)} />
          </li>
        ))}
      </ul>
      {children}
      <AccountEntry />
    </nav>
  )
}
