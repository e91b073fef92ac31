// Names and their values, only to be read.

import { useStrings } from '../../page/strings'
import { Button, Dialog } from '../../page/ui'
import { EDITOR_STRINGS } from './strings'
import './list-dialog.css'

export interface ListDialogProps {
  title: string
  /**
   * Each name also serves as the React key of its row, so names must differ within one list.
   */
  rows: readonly (readonly [name: string, value: string])[]
  onClose: () => void
}

/**
 * Values are set left to right even on a right-to-left page, while names follow the page's
 * direction. The button and the dialog itself share one close handler.
 */
export function ListDialog({ title, rows, onClose }: ListDialogProps) {
  const t = useStrings(EDITOR_STRINGS)
  return (
    <Dialog title={title} onClose={onClose} actions={<Button onClick={onClose}>{t('close')}</Button>}>
      <dl className="list-dialog">
        {rows.map(([name, value]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd dir="ltr">{value}</dd>
          </div>
        ))}
      </dl>
    </Dialog>
  )
}
