import { useStrings } from '../../../page/strings'
import { DOCS_STRINGS, type DocsKey } from '../strings'
import { ListDialog } from './ListDialog'

const SHORTCUTS: [DocsKey, string][] = [
  ['save', 'Ctrl+S'],
  ['undo', 'Ctrl+Z'],
  ['redo', 'Ctrl+Y'],
  ['findAndReplace', 'Ctrl+F'],
  ['bold', 'Ctrl+B'],
  ['italic', 'Ctrl+I'],
  ['underline', 'Ctrl+U'],
  ['heading', 'Ctrl+Alt+1'],
  ['normalText', 'Ctrl+Alt+0'],
  ['bulletList', 'Ctrl+Shift+8'],
  ['numberedList', 'Ctrl+Shift+7'],
  ['link', 'Ctrl+K'],
  ['pageBreak', 'Ctrl+Enter'],
  ['indentMore', 'Tab'],
  ['indentLess', 'Shift+Tab'],
  ['zoomIn', 'Ctrl++'],
  ['zoomOut', 'Ctrl+-'],
]

export function ShortcutsDialog({ onClose }: { onClose: () => void }) {
  const t = useStrings(DOCS_STRINGS)
  return <ListDialog title={t('shortcuts')} rows={SHORTCUTS.map(([key, keys]) => [t(key, { level: 1 }), keys])} onClose={onClose} />
}
