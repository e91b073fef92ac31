// The settings: a list of sections, and the pane of the chosen one. Every change holds at once; there is no button to save.

import { Info, SlidersHorizontal, X, type LucideIcon } from 'lucide-react'
import { useState, type ComponentType } from 'react'
import { useI18n, type ShellKey } from '../../strings'
import { Dialog, IconButton } from '../../ui'
import { AboutPane } from './AboutPane'
import { GeneralPane } from './GeneralPane'
import './settings.css'

interface Section {
  title: ShellKey
  icon: LucideIcon
  pane: ComponentType
}

const SECTIONS: readonly Section[] = [
  { title: 'setSecGeneral', icon: SlidersHorizontal, pane: GeneralPane },
  { title: 'setSecAbout', icon: Info, pane: AboutPane },
]

export function SettingsDialog({ onClose }: { onClose: () => void }) {
  const { t } = useI18n()
  const [current, setCurrent] = useState(SECTIONS[0]!)
  const Pane = current.pane
  return (
    <Dialog title={t('settings')} size="large" onClose={onClose}>
      <IconButton className="settings-close" icon={<X />} label={t('cancel')} onClick={onClose} />
      <div className="settings">
        <nav aria-label={t('settings')}>
          {SECTIONS.map(section => (
            <button
              key={section.title}
              type="button"
              className="side-entry"
              aria-current={section === current ? 'page' : undefined}
              onClick={() => setCurrent(section)}
            >
              <section.icon aria-hidden />
              <span className="side-text">{t(section.title)}</span>
            </button>
          ))}
        </nav>
        <div className="settings-pane">
          <h3>{t(current.title)}</h3>
          <Pane />
        </div>
      </div>
    </Dialog>
  )
}
