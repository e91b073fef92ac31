// Cards that begin a new document, and the one that opens a file.

import { FolderOpen } from 'lucide-react'
import type { ReactNode } from 'react'
import { useI18n } from '../strings'
import { FileBadge } from '../../ui'
import { NEW_DOCUMENT_CARDS, OPEN_LOCAL_EXTENSIONS } from './sections'
import './quick-cards.css'

/** A new document joins the local project. */
export function QuickCards({ projectId }: { projectId?: string }) {
  const { t } = useI18n()
  // Outside a project the create call gets undefined instead of an object with an empty field.
  // Opening a file takes no options, in a project or not.
  const options = projectId === undefined ? undefined : { projectId }
  // Each row's `create` is the name of the bridge method to call: the `docx` card ends in
  // `ruVadaze.newDoc(options)`.
  return (
    <div className="quick-cards">
      {NEW_DOCUMENT_CARDS.map(({ ext, title, create }) => (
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
  /**
   * Without a tip the `data-tip` attribute is left out altogether.
   */
  tip?: string
  onPress: () => void
}

/**
 * `event.detail` counts clicks in quick succession: the second of a double click has 2 and is
 * dropped. A press by keyboard has 0 and passes, which a test for exactly 1 would prevent.
 */
function QuickCard({ picture, title, detail, tip, onPress }: QuickCardProps) {
  const { t } = useI18n()
  return (
    // Whoever clicks twice, as on a file, wants one document.
    <button type="button" className="quick-card" data-tip={tip} onClick={event => event.detail < 2 && onPress()}>
      {picture}
      <span className="quick-title">{title}</span>
      <span className="quick-chip">{t('withAi')}</span>
      <span className="quick-detail">{detail}</span>
    </button>
  )
}
