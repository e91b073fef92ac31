import type { PdfEditSkip, PdfRefusal } from '../channels'
import { refusalOf } from './edit-error'
import { visitPages, type EditedPage, type OpenDocument } from './edited-pages'

/** One by one. What fails is passed over, and the answer says why. */
export function applyEdits<Edit extends { pageIndex: number }>(
  document: OpenDocument,
  edits: readonly Edit[],
  apply: (page: EditedPage, edit: Edit) => void,
): { applied: Edit[]; skipped: PdfEditSkip[] } {
  const applied: Edit[] = []
  const skipped: PdfEditSkip[] = []
  const numbered = edits.map((edit, editIndex) => ({ edit, editIndex, pageIndex: edit.pageIndex }))
  const skip = ({ editIndex, pageIndex }: (typeof numbered)[number], refusal: PdfRefusal): void =>
    void skipped.push({ editIndex, pageIndex, ...refusal })
  visitPages(document, numbered, {
    missing: item => skip(item, { reason: 'page does not exist' }),
    visit(page, onPage) {
      for (const item of onPage) {
        try {
          apply(page, item.edit)
          applied.push(item.edit)
        } catch (error) {
          skip(item, refusalOf(error))
        }
      }
    },
  })
  return { applied, skipped }
}
