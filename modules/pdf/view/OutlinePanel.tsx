import { X } from 'lucide-react'
import { useStrings } from '../../../page/strings'
import { IconButton } from '../../../page/ui'
import type { OutlineEntry } from '../engine/messages'
import { PDF_STRINGS } from '../strings'
import type { PdfDesk } from './desk'
import { goalOf } from './PageColumn'

export function OutlinePanel({ desk }: { desk: PdfDesk }) {
  const t = useStrings(PDF_STRINGS)
  return (
    <nav className="pdf-left" data-region="left" aria-label={t('outline')}>
      <header>
        <h2>{t('outline')}</h2>
        <span className="pdf-room" />
        <IconButton size="small" icon={<X />} label={t('close')} onClick={() => desk.view.change({ left: undefined })} />
      </header>
      <Entries desk={desk} entries={desk.pdf.outline} />
    </nav>
  )
}

function Entries({ desk, entries }: { desk: PdfDesk; entries: readonly OutlineEntry[] }) {
  return (
    <ul className="pdf-outline">
      {entries.map(({ title, target, children }, index) => (
        <li key={index}>
          <button
            type="button"
            disabled={!target}
            title={title}
            onClick={() => target && void goalOf(desk, target).then(goal => desk.view.change({ goal }))}
          >
            {title}
          </button>
          {children.length > 0 && <Entries desk={desk} entries={children} />}
        </li>
      ))}
    </ul>
  )
}
