// The settings: a list of sections, and the pane of the chosen one. A change holds at once, except
// where a pane has a button to save.

import { CircleUserRound, FileText, Info, SlidersHorizontal, Sparkles, X, type LucideIcon } from 'lucide-react'
import { Activity, useState, type ComponentType } from 'react'
import type { SettingsSection } from '../../../main/shell/channels'
import { useI18n, type ShellKey } from '../strings'
import { Dialog, IconButton } from '../../ui'
import { SideEntry } from '../SideEntry'
import { AboutPane } from './AboutPane'
import { AccountPane } from './AccountPane'
import { AiModelPane } from './AiModelPane'
import { DocumentsPane } from './documents/DocumentsPane'
import { GeneralPane } from './GeneralPane'
import './settings.css'

interface Section {
  id: SettingsSection | 'documents' | 'general' | 'about'
  title: ShellKey
  /** Above the pane, when it is another than in the list. */
  heading?: ShellKey
  icon: LucideIcon
  /** What the section shows. It closes the settings where it leads out of them. */
  pane: ComponentType<{ onClose: () => void }>
}

const SECTIONS: readonly Section[] = [
  { id: 'account', title: 'setSecAccount', heading: 'ktAccount', icon: CircleUserRound, pane: AccountPane },
  { id: 'aiModel', title: 'setSecAiModel', icon: Sparkles, pane: AiModelPane },
  { id: 'documents', title: 'ktSetSecDocuments', icon: FileText, pane: DocumentsPane },
  { id: 'general', title: 'setSecGeneral', icon: SlidersHorizontal, pane: GeneralPane },
  { id: 'about', title: 'setSecAbout', icon: Info, pane: AboutPane },
]

export interface SettingsDialogProps {
  first?: Section['id']
  onClose: () => void
}

export function SettingsDialog({ first = 'account', onClose }: SettingsDialogProps) {
  const { t } = useI18n()
  const [current, setCurrent] = useState(() => SECTIONS.find(({ id }) => id === first)!)
  return (
    <Dialog title={t('settings')} size="large" onClose={onClose}>
      <IconButton className="settings-close" icon={<X />} label={t('close')} onClick={onClose} />
      <div className="settings">
        <nav aria-label={t('settings')}>
          {SECTIONS.map(section => (
            <SideEntry
              key={section.id}
              icon={section.icon}
              text={t(section.title)}
              isCurrent={section === current}
              onOpen={() => setCurrent(section)}
            />
          ))}
        </nav>
        {/* Whoever looks into another one finds what he has typed as he left it. */}
        {SECTIONS.map(({ pane: Pane, ...section }) => (
          <Activity key={section.id} mode={section.id === current.id ? 'visible' : 'hidden'}>
            <div className="settings-pane">
              <h3>{t(section.heading ?? section.title)}</h3>
              <Pane onClose={onClose} />
            </div>
          </Activity>
        ))}
      </div>
    </Dialog>
  )
}
