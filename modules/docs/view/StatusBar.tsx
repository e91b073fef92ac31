// The line below the document: where the user is, whether the work is saved, and how large the pages are shown.

import { Minus, Plus } from 'lucide-react'
import { useStrings } from '../../../page/strings'
import { Button, IconButton, MenuButton, MenuItem } from '../../../page/ui'
import { useStore, type WorkState } from '../../shared'
import type { DocsEditor } from '../editing/editor'
import { DOCS_STRINGS } from '../strings'
import type { DocsActions } from './actions'

export interface StatusBarProps {
  editor: DocsEditor
  actions: DocsActions
  work: WorkState
  isPrinting: boolean
}

export function StatusBar({ editor, actions, work, isPrinting }: StatusBarProps) {
  const t = useStrings(DOCS_STRINGS)
  const { page, pages, isWhole, zoom } = useStore(editor, snapshot => ({ ...snapshot.pages, zoom: snapshot.zoom }))
  const state = work.isSaving ? 'saving' : work.isUnsaved ? 'unsaved' : 'saved'
  return (
    <footer className="docs-status">
      <span>{isWhole ? t('pageOf', { page, pages }) : t('pagesSoFar', { page })}</span>
      <span role="status" data-state={state}>
        {isPrinting ? t('printing') : work.path === null && state === 'saved' ? '' : t(state)}
      </span>
      {editor.isReadOnly && <span>{t('readOnly')}</span>}
      <IconButton size="small" icon={<Minus />} label={t('zoomOut')} onClick={actions.zoomOut} />
      <MenuButton
        label={t('zoom')}
        side="top"
        button={
          <Button look="quiet" size="small" className="zoom-value" aria-label={t('zoom')}>
            {Math.round(zoom * 100)}%
          </Button>
        }
      >
        <MenuItem onPick={actions.zoomFull}>100%</MenuItem>
        <MenuItem onPick={actions.zoomWidth}>{t('pageWidth')}</MenuItem>
        <MenuItem onPick={actions.zoomPage}>{t('wholePage')}</MenuItem>
      </MenuButton>
      <IconButton size="small" icon={<Plus />} label={t('zoomIn')} onClick={actions.zoomIn} />
    </footer>
  )
}
