import { useStrings } from '../../../page/strings'
import { ListDialog } from '../../editor'
import type { DocsEditor } from '../editing/editor'
import { documentText } from '../model/live-text'
import { DOCS_STRINGS } from '../strings'

export function WordCountDialog({ editor, onClose }: { editor: DocsEditor; onClose: () => void }) {
  const t = useStrings(DOCS_STRINGS)
  const { state, pages } = editor.snapshot
  const text = documentText(state.doc)
  const rows = [
    [t('countedPages'), pages.pages],
    [t('words'), countWords(text)],
    [t('characters'), text.replaceAll('\n', '').length],
    [t('charactersNoSpaces'), text.replace(/\s/g, '').length],
    [t('paragraphs'), text.split('\n').filter(line => line.trim() !== '').length],
  ] as const
  const written = (count: number): string => count.toLocaleString(document.documentElement.lang)
  return <ListDialog title={t('wordCount')} rows={rows.map(([name, count]) => [name, written(count)])} onClose={onClose} />
}

/** Languages without blanks between words are counted as well. */
function countWords(text: string): number {
  let count = 0
  for (const { isWordLike } of new Intl.Segmenter(undefined, { granularity: 'word' }).segment(text)) if (isWordLike) count++
  return count
}
