import { useState } from 'react'
import type { SectionSettings } from '../../../main/docx'
import { useStrings } from '../../../page/strings'
import { Dropdown, Field, FieldGroup, FormDialog, NumberField, Segments } from '../../../page/ui'
import type { DocsEditor } from '../editing/editor'
import { DOCS_STRINGS } from '../strings'
import { TWIPS_PER_CM } from './lengths'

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
  const [page, setPage] = useState(() => editor.page)
  const { pageWidth, pageHeight, marginTop, marginBottom, marginLeft, marginRight } = page
  const isWide = pageWidth > pageHeight
  const size = [pageWidth, pageHeight].toSorted((a, b) => a - b)
  const paper = Object.keys(PAPERS).find(name => PAPERS[name]!.every((length, side) => Math.abs(length - size[side]!) < SAME_TWIPS))
  const own = size.map(length => (length / TWIPS_PER_CM).toFixed(1)).join(' × ')
  const fits = marginTop + marginBottom <= pageHeight - LEAST_TEXT && marginLeft + marginRight <= pageWidth - LEAST_TEXT

  const setSize = ([short = 0, long = 0]: readonly number[], orientation: SectionSettings['orientation']): void => {
    const [width, height] = orientation === 'landscape' ? [long, short] : [short, long]
    setPage({ ...page, pageWidth: width, pageHeight: height, orientation })
  }
  const apply = (): void => {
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
      <Field label={t('paperSize')}>
        <Dropdown
          ariaLabel={t('paperSize')}
          value={paper ?? ''}
          options={[...(paper ? [] : [{ value: '', label: own }]), ...Object.keys(PAPERS).map(value => ({ value, label: value }))]}
          onPick={value => setSize(PAPERS[value] ?? size, isWide ? 'landscape' : 'portrait')}
        />
      </Field>
      <FieldGroup label={t('orientation')}>
        <Segments
          label={t('orientation')}
          value={isWide ? 'landscape' : 'portrait'}
          options={(['portrait', 'landscape'] as const).map(value => ({ value, label: t(value) }))}
          onPick={orientation => setSize(size, orientation)}
        />
      </FieldGroup>
      {MARGINS.map(name => (
        <Field key={name} label={t(name)}>
          <NumberField
            unit="cm"
            step={0.1}
            least={0}
            value={page[name] / TWIPS_PER_CM}
            aria-invalid={!fits || undefined}
            onApply={length => setPage({ ...page, [name]: Math.round(length * TWIPS_PER_CM) })}
          />
        </Field>
      ))}
    </FormDialog>
  )
}
