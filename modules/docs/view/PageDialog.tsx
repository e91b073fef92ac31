import { useState } from 'react'
import type { SectionSettings } from '../../../main/docx'
import { useStrings } from '../../../page/strings'
import { Dropdown, FormDialog, TextField } from '../../../page/ui'
import type { DocsEditor } from '../editing/editor'
import { DOCS_STRINGS } from '../strings'
import { TWIPS_PER_CM, lengthText, twipsOf } from './lengths'

/** Upright, in twips. */
const PAPERS: Record<string, [width: number, height: number]> = {
  A3: [16838, 23811],
  A4: [11906, 16838],
  A5: [8391, 11906],
  Letter: [12240, 15840],
  Legal: [12240, 20160],
}
/** Sizes of the same paper differ by how they were rounded. */
const SAME_TWIPS = 20
const MARGINS = ['marginTop', 'marginBottom', 'marginLeft', 'marginRight'] as const
const LEAST_TEXT = 1440

export function PageDialog({ editor, onClose }: { editor: DocsEditor; onClose: () => void }) {
  const t = useStrings(DOCS_STRINGS)
  const [given] = useState(() => editor.page)
  const [size, setSize] = useState(() => [given.pageWidth, given.pageHeight].toSorted((a, b) => a - b) as [number, number])
  const [isWide, setWide] = useState(given.pageWidth > given.pageHeight)
  const [margins, setMargins] = useState(() => MARGINS.map(name => lengthText(given[name], TWIPS_PER_CM)))
  const paper = Object.keys(PAPERS).find(name => PAPERS[name]!.every((length, side) => Math.abs(length - size[side]!) < SAME_TWIPS))
  const own = size.map(length => lengthText(length, TWIPS_PER_CM)).join(' × ')

  const [pageWidth, pageHeight] = isWide ? size.toReversed() : size
  const lengths = MARGINS.map((name, index) => {
    const isSame = margins[index] === lengthText(given[name], TWIPS_PER_CM)
    return isSame ? given[name] : twipsOf(margins[index]!, TWIPS_PER_CM)
  })
  const [top = NaN, bottom = NaN, left = NaN, right = NaN] = lengths
  const fits =
    Math.min(top, bottom, left, right) >= 0 && top + bottom <= pageHeight! - LEAST_TEXT && left + right <= pageWidth! - LEAST_TEXT
  const apply = (): void => {
    const page: SectionSettings = {
      ...given,
      pageWidth: pageWidth!,
      pageHeight: pageHeight!,
      orientation: isWide ? 'landscape' : 'portrait',
      marginTop: top,
      marginBottom: bottom,
      marginLeft: left,
      marginRight: right,
    }
    editor.setPage(page)
    onClose()
  }
  return (
    <FormDialog
      title={t('pageSetup')}
      cancelLabel={t('cancel')}
      submitLabel={t('apply')}
      isIncomplete={!fits}
      hasTwoColumns
      onCancel={onClose}
      onSubmit={apply}
    >
      <label>
        {t('paperSize')}
        <Dropdown
          ariaLabel={t('paperSize')}
          value={paper ?? ''}
          options={[...(paper ? [] : [{ value: '', label: own }]), ...Object.keys(PAPERS).map(value => ({ value, label: value }))]}
          onPick={value => setSize(PAPERS[value] ?? size)}
        />
      </label>
      <label>
        {t('orientation')}
        <Dropdown
          ariaLabel={t('orientation')}
          value={isWide ? 'landscape' : 'portrait'}
          options={(['portrait', 'landscape'] as const).map(value => ({ value, label: t(value) }))}
          onPick={value => setWide(value === 'landscape')}
        />
      </label>
      {MARGINS.map((name, index) => (
        <label key={name}>
          {t(name)}
          <TextField
            inputMode="decimal"
            value={margins[index]}
            aria-invalid={!fits}
            onChange={event => setMargins(margins.with(index, event.target.value))}
          />
        </label>
      ))}
    </FormDialog>
  )
}
