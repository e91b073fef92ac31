// Several documents in one PDF: this one, and others that the user adds before or after it.

import { ArrowDown, ArrowUp, Plus, X } from 'lucide-react'
import { useState } from 'react'
import { ToldError } from '../../../common'
import { useStrings, failureText } from '../../../page/strings'
import { Button, FormDialog, IconButton, showMessage } from '../../../page/ui'
import type { DocsEditor } from '../editing/editor'
import type { OpenedDocument } from '../engine/engine'
import { printablePages } from '../layout/printable'
import { longTask, type LongTask } from '../../editor'
import { DOCS_STRINGS } from '../strings'
import { DocumentCanvas } from '../desk/DocumentCanvas'
import type { GroupProps } from './group'

/**
 * Builds one PDF from an ordered list of parts, in which this document can be moved but not
 * removed. Parts that are PDFs already go in as they are; other documents are opened, drawn in a
 * hidden DocumentCanvas and printed, one after the other. Adding and writing both run through
 * work, which locks the controls and reports failures. The merged file is saved only after each
 * part has been turned into bytes.
 */
type Part = Awaited<ReturnType<GroupProps['desk']['api']['pickForPdf']>>[number]

export function SeveralInPdf({ desk: { api, editor, session }, onClose }: GroupProps & { onClose: () => void }) {
  const t = useStrings(DOCS_STRINGS)
  /** Null stands for this document. */
  const [parts, setParts] = useState<readonly (Part | null)[]>([null])
  // Locks the list and its buttons while a job runs, so that the order cannot change under a loop
  // that is going through it.
  const [isBusy, setBusy] = useState(false)
  /** The document whose pages are being made, out of sight. */
  const [drawn, setDrawn] = useState<{ file: OpenedDocument; onEditor: (editor: DocsEditor) => void }>()
  // Takes the part out and puts it back at its new index: in [A, B, C], move(2, -1) leaves [A, B]
  // and then gives [A, C, B]. The arrows are disabled at the ends, which matters because a
  // negative index would count from the end of the list.
  const move = (from: number, by: number): void => setParts(parts.toSpliced(from, 1).toSpliced(from + by, 0, parts[from]!))
  // Failures end here as a message, so the returned promise can be dropped by the click handlers.
  // The finally frees the dialog after a failure too.
  const work = async (job: () => Promise<void>): Promise<void> => {
    setBusy(true)
    try {
      await job()
    } catch (error) {
      showMessage(failureText(error))
    } finally {
      setBusy(false)
    }
  }
  const add = (): Promise<void> =>
    work(async () => {
      const picked = await api.pickForPdf()
      // Appends to the list as it is at that moment, not as it was before the picker opened.
      // Protected files are left out, and an empty pick adds nothing.
      setParts(known => [...known, ...picked.filter(({ kind }) => kind !== 'protected')])
      // Only the first refused file is named, even when several were picked.
      const refused = picked.find(({ kind }) => kind === 'protected')
      if (refused) showMessage(t('protectedNotAdded', { name: refused.name }))
    })
  // Bridges drawing and waiting: setting drawn mounts the hidden canvas, the canvas reports its
  // editor, and that editor's pages settle the promise. There is room for one drawn document, so
  // calls must follow one another, as the awaits in the loop see to.
  const pagesOf = async (part: Part, task: LongTask): Promise<string> => {
    const file = await session.openOther(part.data)
    const html = new Promise<string>((resolve, reject) =>
      setDrawn({ file, onEditor: other => printablePages(other.printSource, part.name, task).then(resolve, reject) }),
    )
    // Takes the hidden canvas away whether the pages were made or not.
    return html.finally(() => setDrawn(undefined))
  }
  const write = (): Promise<void> =>
    work(async () => {
      // Nobody waits for the pages to be asked then.
      const place = await api.choosePdfPlace(session.title)
      // No place was chosen, so nothing is made and the dialog stays open with its list.
      if (place === null) return
      const makePdf = async (task: LongTask): ReturnType<typeof api.saveMergedPdf> => {
        const pdfs: Uint8Array[] = []
        for (const [index, part] of parts.entries()) {
          // The part's pages are drawn, and then printed.
          const drawing = (share: number): void => task.tell(index + share / 2, parts.length)
          // Maps the progress of one part to the first half of its share; the second half is left
          // for printing. For the second of 3 parts with 4 of 8 pages done, that is 1 + 0.5 / 2 =
          // 1.25 of 3. A total of 0 would otherwise divide by zero.
          const ofPart: LongTask = { ...task, tell: (done, total) => drawing(total > 0 ? done / total : 0) }
          if (part?.kind === 'pdf') pdfs.push(part.data)
          else
            pdfs.push(
              await pdfOf(api, part ? await pagesOf(part, ofPart) : await printablePages(editor.printSource, session.title, ofPart)),
            )
          // Stops a cancelled task between parts and, after the last one, before anything is
          // saved.
          task.signal.throwIfAborted()
        }
        task.tell(parts.length, parts.length)
        return api.saveMergedPdf(session.title, pdfs, place)
      }
      const reply = await longTask(t('severalInPdf'), makePdf, { isModal: true })
      // Closes only after a successful save. After an error the list is kept, so the user can try
      // again.
      if (reply?.ok) onClose()
      else if (reply?.error) showMessage(reply.error)
    })
  // Fewer than two parts leave nothing to merge, so the submit button needs at least one added
  // document.
  return (
    <FormDialog
      title={t('severalInPdf')}
      cancelLabel={t('cancel')}
      submitLabel={t('makePdf')}
      isIncomplete={isBusy || parts.length < 2}
      moreActions={
        <Button disabled={isBusy} onClick={() => void add()}>
          <Plus aria-hidden />
          {t('addDocuments')}
        </Button>
      }
      onCancel={onClose}
      onSubmit={() => void write()}
    >
      <ol className="pdf-parts">
        {parts.map((part, index) => (
          <li key={part ? `${part.name}/${index}` : ''}>
            <span>{part?.name ?? t('thisDocument')}</span>
            <IconButton
              size="small"
              icon={<ArrowUp />}
              label={t('moveUp')}
              disabled={isBusy || index === 0}
              onClick={() => move(index, -1)}
            />
            <IconButton
              size="small"
              icon={<ArrowDown />}
              label={t('moveDown')}
              disabled={isBusy || index === parts.length - 1}
              onClick={() => move(index, 1)}
            />
            <IconButton
              size="small"
              icon={<X />}
              label={t('removeFromList')}
              disabled={isBusy || part === null}
              onClick={() => setParts(parts.toSpliced(index, 1))}
            />
          </li>
        ))}
      </ol>
      {drawn && (
        <div className="unseen-document" aria-hidden>
          <DocumentCanvas
            file={drawn.file}
            options={{ title: () => '', author: () => '', lostReference: () => t('lostReference'), copyImage: api.copyImage }}
            isDark={false}
            onEditor={other => other && drawn.onEditor(other)}
          />
        </div>
      )}
    </FormDialog>
  )
}

/**
 * Turns a reply that is not ok into an exception, so that the loop over the parts ends at the
 * first failure instead of merging an incomplete set.
 */
async function pdfOf(api: GroupProps['desk']['api'], html: string): Promise<Uint8Array> {
  const reply = await api.printToPdf({ html })
  // Without an error the user has stopped it, and nobody waits for the answer any more.
  if (!reply.ok) throw new ToldError(reply.error ?? '')
  return reply.pdf
}
