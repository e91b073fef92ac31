// Cards that begin a new document, for the editors of this build, and the one that opens a file.

import { FolderOpen } from 'lucide-react'
import type { ReactNode } from 'react'
import type { EditorModule } from '../../../common'
import { useI18n } from '../../strings'
import { FileBadge } from '../../ui'
import { NEW_DOCUMENT_CARDS, OPEN_LOCAL_EXTENSIONS } from './sections'
import './quick-cards.css'

export interface QuickCardsProps {
  creates: readonly EditorModule[]
  /** The local project that a new document joins. */
  projectId?: string
}

export function QuickCards({ creates, projectId }: QuickCardsProps) {
  const { t } = useI18n()
  const options = projectId === undefined ? undefined : { projectId }
  return (
    <div className="quick-cards">
      {NEW_DOCUMENT_CARDS.filter(card => creates.includes(card.editor)).map(({ ext, title, create }) => (
        <QuickCard
          key={ext}
          picture={<FileBadge ext={ext} sizePx={30} />}
          title={t(title)}
          detail={`.${ext}`}
          onPress={() => void ruVadaze[create](options)}
        />
      ))}
      <QuickCard
        picture={<FolderOpen className="quick-folder" aria-hidden />}
        title={t('openLocal')}
        detail={OPEN_LOCAL_EXTENSIONS}
        tip={OPEN_LOCAL_EXTENSIONS}
        onPress={() => void ruVadaze.browse()}
      />
    </div>
  )
}

interface QuickCardProps {
  picture: ReactNode
  title: string
  detail: string
  tip?: string
  onPress: () => void
}

function QuickCard({ picture, title, detail, tip, onPress }: QuickCardProps) {
  return (
    <button type="button" className="quick-card" data-tip={tip} onClick={onPress}>
      {picture}
      <span className="quick-title">{title}</span>
      <span className="quick-chip">AI</span>
      <span className="quick-detail">{detail}</span>
    </button>
  )
}
