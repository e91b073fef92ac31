import { errorText } from '../../../../common'
import type { PdfEditSkip } from '../channels'
import { visitPages, writePageContent, type EditedPage, type OpenDocument } from './edited-pages'

/** One by one, and each page is written once. What fails is passed over, and the answer says why. */
export function applyEdits<Edit extends { pageIndex: number }>(
  document: OpenDocument,
  edits: readonly Edit[],
  apply: (page: EditedPage, edit: Edit) => void,
): { applied: Edit[]; skipped: PdfEditSkip[] } {
  const applied: Edit[] = []
  const skipped: PdfEditSkip[] = []
  const numbered = edits.map((edit, editIndex) => ({ edit, editIndex, pageIndex: edit.pageIndex }))
  const skip = ({ editIndex, pageIndex }: (typeof numbered)[number], reason: string): void =>
    void skipped.push({ editIndex, pageIndex, reason })
  visitPages(document, numbered, {
    missing: item => skip(item, 'page does not exist'),
    visit(page, onPage) {
      const before = applied.length
      for (const item of onPage) {
        try {
          apply(page, item.edit)
          applied.push(item.edit)
        } catch (error) {
          skip(item, errorText(error))
        }
      }
      if (applied.length > before) writePageContent(page)
    },
  })
  return { applied, skipped }
}
