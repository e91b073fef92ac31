// What is asked before pages are changed or put into new files.

import { useState, type ReactNode } from 'react'
import { PAPERS, type PaperName } from '../../../common'
import { useStrings } from '../../../page/strings'
import { Checkbox, Dropdown, Field, FormDialog, NumberField, Option, Segments, TextField } from '../../../page/ui'
import { useStore } from '../../editor'
import { PDF_STRINGS } from '../strings'
import type { DialogName, PdfDesk } from '../desk/desk'
import { CropDialog } from './CropDialog'
import { partsByOutline, partsByRanges } from './file-parts'
import { arrangedPages, changePages, makeFiles, makePdf, placesOfPicked } from '../desk/page-operations'
import { PropertiesDialog } from './PropertiesDialog'

/**
 * The dialogs written out below call `onClose` on cancel, and on submit before they start their
 * work, so the question is gone from the view while the work runs.
 */
interface DialogProps {
  desk: PdfDesk
  onClose: () => void
}

/**
 * Each entry makes an element instead of calling the dialog's function, so every dialog stays a
 * component with hooks and state of its own. The record is partial: a `DialogName` without an
 * entry here shows nothing.
 */
const DIALOGS: Partial<Record<DialogName, (props: DialogProps) => ReactNode>> = {
  replace: props => <ReplaceDialog {...props} />,
  'page-size': props => <PageSizeDialog {...props} />,
  split: props => <SplitDialog {...props} />,
  sheets: props => <SheetsDialog {...props} />,
  tiles: props => <TilesDialog {...props} />,
  crop: props => <CropDialog {...props} />,
  properties: props => <PropertiesDialog {...props} />,
}

export function PageDialogs({ desk }: { desk: PdfDesk }) {
  const name = useStore(desk.view, state => state.dialog)
  // Closing is a change of the view, not of local state. With `dialog` undefined the element is no
  // longer rendered and what was typed goes with it, so a dialog starts from its defaults each
  // time it opens.
  return name && DIALOGS[name]?.({ desk, onClose: () => desk.view.change({ dialog: undefined }) })
}

/**
 * `satisfies` has the compiler check each name against `PaperName` and still keeps the exact
 * names. They serve both as values and as labels of the dropdown.
 */
const OFFERED = ['A4', 'A3', 'A5', 'Letter', 'Legal'] as const satisfies readonly PaperName[]

function ReplaceDialog({ desk, onClose }: DialogProps) {
  const t = useStrings(PDF_STRINGS)
  // Taken while rendering, so the count in the text and the pages that are replaced are the same
  // list.
  const pages = placesOfPicked(desk)
  return (
    <FormDialog
      title={t('replacePages')}
      cancelLabel={t('cancel')}
      submitLabel={t('chooseFile')}
      onCancel={onClose}
      onSubmit={() => {
        onClose()
        // `pages` is already held here, so closing first does not change which pages are meant.
        changePages(desk, { do: 'replace', pages })
      }}
    >
      <p>{t('replaceText', { count: pages.length })}</p>
      <p>{t('savedAtOnce')}</p>
    </FormDialog>
  )
}

function PageSizeDialog({ desk, onClose }: DialogProps) {
  const t = useStrings(PDF_STRINGS)
  const [size, setSize] = useState<PaperName>('A4')
  const [isWide, setWide] = useState(false)
  // `short` is the width and `long` the height, which is true only while PAPERS lists its sheets
  // upright.
  const [short, long] = [72 * PAPERS[size].width, 72 * PAPERS[size].height]
  return (
    <FormDialog
      title={t('pageSize')}
      cancelLabel={t('cancel')}
      submitLabel={t('apply')}
      onCancel={onClose}
      onSubmit={() => {
        onClose()
        // Landscape swaps the two sides and nothing else. The size is all that is handed over;
        // which pages it applies to is not settled here.
        changePages(desk, { do: 'resize', ...(isWide ? { width: long, height: short } : { width: short, height: long }) })
      }}
    >
      <Field label={t('pageSize')}>
        <Dropdown value={size} options={OFFERED.map(name => ({ value: name, label: name }))} onPick={name => setSize(name as PaperName)} />
      </Field>
      <Segments
        label={t('orientation')}
        value={isWide ? 'wide' : 'high'}
        options={[
          { value: 'high', label: t('portrait') },
          { value: 'wide', label: t('landscape') },
        ]}
        onPick={value => setWide(value === 'wide')}
      />
      <p>{t('savedAtOnce')}</p>
    </FormDialog>
  )
}

function SplitDialog({ desk, onClose }: DialogProps) {
  const t = useStrings(PDF_STRINGS)
  // Page numbers of the file in the order shown. `partsByOutline` needs them to turn a bookmark's
  // target into a place: with 0, 3, 2, 1, 4 a bookmark on page 1 begins at place 3.
  const pages = arrangedPages(desk).map(({ page }) => page)
  const { outline } = desk.pdf
  // Bookmarks are suggested where there are some. Without them the dropdown leaves that way out,
  // so the state must not start with it.
  const [way, setWay] = useState<'count' | 'outline' | 'ranges'>(outline.length > 0 ? 'outline' : 'count')
  const [size, setSize] = useState(1)
  const [ranges, setRanges] = useState('')
  // Worked out whichever way is chosen, because the number of files is shown from it as well.
  const byOutline = partsByOutline(outline, pages)
  // A number means pages per file, a list names the pages of each file. Ranges that cannot be read
  // give undefined, which marks the form as incomplete: of 9 pages "1-3, 4-9" gives places 0 to 2
  // and 3 to 8, while "4-10" gives nothing.
  const parts = { count: size, outline: byOutline, ranges: partsByRanges(ranges, pages.length) }[way]
  return (
    <FormDialog
      title={t('split')}
      cancelLabel={t('cancel')}
      submitLabel={t('chooseFolder')}
      isIncomplete={parts === undefined}
      onCancel={onClose}
      onSubmit={() => {
        onClose()
        // The check also narrows the type for `splitPdf`. Since a function is passed,
        // `desk.request()` is evaluated when `makeFiles` calls it, not at the click.
        if (parts !== undefined) makeFiles(desk, 'split', () => desk.api.splitPdf(desk.request(), parts))
      }}
    >
      <Dropdown
        ariaLabel={t('split')}
        value={way}
        options={[
          ...(outline.length > 0 ? [{ value: 'outline' as const, label: t('byOutline') }] : []),
          { value: 'count', label: t('pagesPerFile') },
          { value: 'ranges', label: t('pageRanges') },
        ]}
        onPick={value => setWay(value as typeof way)}
      />
      {way === 'outline' && <p>{t('fileCount', { count: byOutline.length })}</p>}
      {way === 'count' && (
        <Field label={t('pagesPerFile')}>
          <NumberField value={size} least={1} most={pages.length} decimals={0} onApply={setSize} />
        </Field>
      )}
      {way === 'ranges' && (
        <Field label={t('pageRanges')}>
          <TextField autoFocus placeholder="1-3, 4-9" value={ranges} onChange={event => setRanges(event.target.value)} />
        </Field>
      )}
    </FormDialog>
  )
}

function SheetsDialog({ desk, onClose }: DialogProps) {
  const t = useStrings(PDF_STRINGS)
  const [perSheet, setPerSheet] = useState(2)
  const [direction, setDirection] = useState<'horizontal' | 'vertical'>('horizontal')
  const [separator, setSeparator] = useState(false)
  return (
    <FormDialog
      title={t('sheets')}
      cancelLabel={t('cancel')}
      submitLabel={t('makePdf')}
      onCancel={onClose}
      onSubmit={() => {
        onClose()
        makePdf(desk, { do: 'sheets', perSheet, direction, separator })
      }}
    >
      <Field label={t('pagesPerSheet')}>
        <NumberField value={perSheet} least={2} most={16} decimals={0} onApply={setPerSheet} />
      </Field>
      <Segments
        label={t('pageOrder')}
        value={direction}
        options={[
          { value: 'horizontal', label: t('alongRows') },
          { value: 'vertical', label: t('downColumns') },
        ]}
        onPick={setDirection}
      />
      <Option>
        <Checkbox checked={separator} onChange={event => setSeparator(event.target.checked)} />
        {t('linesBetween')}
      </Option>
    </FormDialog>
  )
}

function TilesDialog({ desk, onClose }: DialogProps) {
  const t = useStrings(PDF_STRINGS)
  // Kept as text because the same strings are the values and labels of the segments.
  const [perPage, setPerPage] = useState<'2' | '4' | '9'>('4')
  return (
    <FormDialog
      title={t('tiles')}
      cancelLabel={t('cancel')}
      submitLabel={t('makePdf')}
      onCancel={onClose}
      onSubmit={() => {
        onClose()
        // Just '2', '4' and '9' can be chosen, so the conversion cannot give NaN.
        makePdf(desk, { do: 'tiles', perPage: Number(perPage) })
      }}
    >
      <Segments
        label={t('partsPerPage')}
        value={perPage}
        options={(['2', '4', '9'] as const).map(value => ({ value, label: value }))}
        onPick={setPerPage}
      />
    </FormDialog>
  )
}
