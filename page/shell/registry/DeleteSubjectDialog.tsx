/*
 * Asks for confirmation before a subject is deleted: the name goes into the question, and the
 * deleting itself is left to the caller's onDelete.
 */
import { useI18n } from '../strings'
import { ConfirmDialog } from '../../ui'

export function DeleteSubjectDialog({ name, onCancel, onDelete }: { name: string; onCancel: () => void; onDelete: () => void }) {
  const { t } = useI18n()
  return (
    <ConfirmDialog
      title={t('ktRgDeleteTitle')}
      cancelLabel={t('ktRgCancel')}
      confirmLabel={t('ktRgDelete')}
      isDangerous
      onCancel={onCancel}
      onConfirm={onDelete}
    >
      {t('ktRgDeleteBody', { name })}
    </ConfirmDialog>
  )
}
