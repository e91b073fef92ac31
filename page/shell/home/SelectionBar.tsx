// What can be done to the selected files, in place of the list's own tools.

import { FolderInput, GitCompareArrows, ListX, Trash2 } from 'lucide-react'
import type { ProjectSummary } from '../../../main/projects/channels'
import { useI18n } from '../strings'
import { Button, MenuButton } from '../../ui'
import { ProjectItems } from './FileMenu'

/**
 * The optional callbacks are switches too: where one is missing, its button is not drawn. The
 * conditions, such as exactly two Word documents for comparing, are checked by `Home`.
 */
export interface SelectionBarProps {
  count: number
  /** For the recent and starred lists. */
  onRemove?: () => void
  /** For two Word documents. */
  onCompare?: () => void
  /** Where the files can be moved. */
  targets: readonly ProjectSummary[]
  /**
   * Gets the id of the project picked in the menu. With no targets the whole menu is absent, so it
   * cannot open empty.
   */
  onMove: (projectId: string) => void
  /**
   * Only asks: `Home` opens `DeleteDialog` with the selected paths, and nothing is deleted before
   * that is confirmed.
   */
  onDelete: () => void
  /**
   * Clears the selection. As the bar is drawn only while something is selected, this also takes
   * the bar away.
   */
  onCancel: () => void
}

export function SelectionBar({ count, onRemove, onCompare, targets, onMove, onDelete, onCancel }: SelectionBarProps) {
  const { t } = useI18n()
  return (
    <div className="selection-bar" role="toolbar" aria-label={t('selectedCount', { n: count })}>
      <span className="selection-count">{t('selectedCount', { n: count })}</span>
      {onRemove && (
        <Button size="small" look="quiet" onClick={onRemove}>
          <ListX aria-hidden />
          {t('removeFromList')}
        </Button>
      )}
      {onCompare && (
        <Button size="small" look="quiet" onClick={onCompare}>
          <GitCompareArrows aria-hidden />
          {t('compareRevisions')}
        </Button>
      )}
      {targets.length > 0 && (
        <MenuButton
          button={
            <Button size="small" look="quiet">
              <FolderInput aria-hidden />
              {t('ktFolderMoveTo')}
            </Button>
          }
        >
          <ProjectItems projects={targets} onPick={onMove} />
        </MenuButton>
      )}
      <Button size="small" look="quiet" tone="danger" onClick={onDelete}>
        <Trash2 aria-hidden />
        {t('deleteFiles')}
      </Button>
      <Button size="small" look="quiet" onClick={onCancel}>
        {t('cancel')}
      </Button>
    </div>
  )
}
