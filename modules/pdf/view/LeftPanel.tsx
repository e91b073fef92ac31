// The pages as small pictures, or the document's outline.

import { X } from 'lucide-react'
import { useStrings } from '../../../page/strings'
import { IconButton, ThumbnailList } from '../../../page/ui'
import { useStore } from '../../shared'
import type { OutlineEntry } from '../engine/messages'
import { PDF_STRINGS } from '../strings'
import type { PdfDesk } from './desk'
import { PageCanvas } from './PageCanvas'
import { goalOf } from './PageColumn'

const THUMBNAIL_PX = 128

export function LeftPanel({ desk, name }: { desk: PdfDesk; name: 'pages' | 'outline' }) {
  const t = useStrings(PDF_STRINGS)
  return (
    <nav className="pdf-left" data-region="left" aria-label={t(name)}>
      <header>
        <h2>{t(name)}</h2>
        <IconButton size="small" icon={<X />} label={t('close')} onClick={() => desk.view.change({ left: undefined })} />
      </header>
      {name === 'pages' ? <PageList desk={desk} /> : <Outline desk={desk} entries={desk.pdf.outline} />}
    </nav>
  )
}

function PageList({ desk }: { desk: PdfDesk }) {
  const t = useStrings(PDF_STRINGS)
  const { pdf, reader, view } = desk
  const { page: current, version } = useStore(view, state => ({ page: String(state.page), version: state.version }))
  return (
    <ThumbnailList
      label={t('pages')}
      items={pdf.pages}
      keyOf={page => String(pdf.pages.indexOf(page))}
      nameOf={(_, index) => t('page', { number: index + 1 })}
      selected={[current]}
      current={current}
      onSelect={(_, key) => view.change({ goal: { page: Number(key) } })}
    >
      {({ width, height }, { index, isNear }) => (
        <div className="pdf-thumbnail">
          <div className="ui-thumbnail" style={{ aspectRatio: `${width} / ${height}` }}>
            {isNear && <PageCanvas reader={reader} page={index} scale={THUMBNAIL_PX / width} urgency={2} version={version} />}
          </div>
          {index + 1}
        </div>
      )}
    </ThumbnailList>
  )
}

function Outline({ desk, entries }: { desk: PdfDesk; entries: readonly OutlineEntry[] }) {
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
          {children.length > 0 && <Outline desk={desk} entries={children} />}
        </li>
      ))}
    </ul>
  )
}
