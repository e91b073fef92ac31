// A document of the service in a list: the whole row opens it, where an editor can.

import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button, IconButton, ServiceFileBadge } from '../../ui'
import { useI18n } from '../strings'

export interface DocumentRowProps {
  name: string
  ext: string
  /** Told below the name, without the empty ones. */
  details: readonly (string | false | undefined)[]
  summary?: string
  /** Nothing when no editor takes it, or not yet. */
  onOpen?: () => void
  isBusy: boolean
  /** Ends the download that makes it busy. */
  onCancel?: () => void
  /** How much of the download is there, from 0 to 100. */
  percent?: number
  badge?: ReactNode
  /** What the row can do besides; in place of "Open" when the row does not open. */
  actions?: ReactNode
  /** Shows "Open", dim when the row cannot be opened now. */
  hasOpenButton: boolean
}

export function DocumentRow(props: DocumentRowProps) {
  const { name, ext, details, summary, onOpen, isBusy, onCancel, percent, badge, actions, hasOpenButton } = props
  const { t } = useI18n()
  const open = isBusy ? undefined : onOpen
  const content = (
    <>
      <ServiceFileBadge ext={ext} sizePx={24} />
      <span className="section-row-text">
        <span className="section-row-name" dir="auto">
          {name}
        </span>
        <span className="section-row-details">{details.filter(Boolean).join(' · ')}</span>
        {summary && <span className="section-row-summary">{summary}</span>}
      </span>
    </>
  )
  return (
    <li className="section-row" data-opens={onOpen ? '' : undefined}>
      {onOpen ? (
        <button type="button" className="section-row-target" aria-disabled={isBusy} aria-busy={isBusy} onClick={open}>
          {content}
        </button>
      ) : (
        <div className="section-row-target">{content}</div>
      )}
      {badge}
      <span className="section-row-action">
        {hasOpenButton && (
          // The row itself is what the keyboard reaches.
          <Button look="quiet" size="small" tabIndex={-1} aria-label={`${t('ktDocsOpen')}: ${name}`} disabled={!open} onClick={open}>
            {t(isBusy ? 'ktDocsDownloading' : 'ktDocsOpen')}
          </Button>
        )}
        {isBusy && onCancel && <IconButton size="small" icon={<X />} label={`${t('cancel')}: ${name}`} onClick={onCancel} />}
        {actions}
      </span>
      {percent !== undefined && <span className="section-row-progress" style={{ width: `${percent}%` }} />}
    </li>
  )
}
