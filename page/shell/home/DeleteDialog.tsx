// The question before files go to the trash.

import { fileNameOf } from '../../../common'
import { useI18n } from '../strings'
import { ConfirmDialog } from '../../ui'

const NAMES_SHOWN = 6

export interface DeleteDialogProps {
  /**
   * Must hold no path twice, since each serves as the key of its line.
   */
  paths: readonly string[]
  onCancel: () => void
  onDelete: () => void
}

/**
 * Names a single file in the sentence itself. From two on, the sentence gives the count and a list
 * follows: 4 paths give four names, 9 give the first six and a closing line. Deleting is left to
 * `onDelete`.
 */
export function DeleteDialog({ paths, onCancel, onDelete }: DeleteDialogProps) {
  const { t } = useI18n()
  const n = paths.length
  return (
    <ConfirmDialog
      title={t('deleteModalTitle')}
      cancelLabel={t('cancel')}
      confirmLabel={t('delete')}
      isDangerous
      onCancel={onCancel}
      onConfirm={onDelete}
    >
      <p>{n === 1 ? t('deleteConfirmOne', { name: fileNameOf(paths[0]!) }) : t('deleteConfirmMany', { n })}</p>
      {n > 1 && (
        <ul className="delete-names">
          {paths.slice(0, NAMES_SHOWN).map(path => (
            <li key={path}>{fileNameOf(path)}</li>
          ))}
          {n > NAMES_SHOWN && <li>{t('deleteMoreCount', { n })}</li>}
        </ul>
      )}
    </ConfirmDialog>
  )
}
