// Paper and margins.

import type { SectionSettings } from '../../../main/docx'
import { useStrings } from '../../../page/strings'
import { Dropdown, Field, NumberField, PanelRow } from '../../../page/ui'
import { useStore } from '../../shared'
import { DOCS_STRINGS } from '../strings'
import { TWIPS_PER_CM } from '../view/lengths'
import type { GroupProps } from './group'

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
const MARGINS = [
  ['marginTop', 'marginBottom'],
  ['marginLeft', 'marginRight'],
] as const
const LEAST_TEXT = 1440

export function PageGroup({ desk: { editor } }: GroupProps) {
  const t = useStrings(DOCS_STRINGS)
  const page = useStore(editor, () => editor.page)
  const { pageWidth, pageHeight } = page
  const size = [pageWidth, pageHeight].toSorted((a, b) => a - b)
  const paper = Object.keys(PAPERS).find(name => PAPERS[name]!.every((length, side) => Math.abs(length - size[side]!) < SAME_TWIPS))
  const own = size.map(length => (length / TWIPS_PER_CM).toFixed(1)).join(' × ')
  const orientation = pageWidth > pageHeight ? 'landscape' : 'portrait'

  const setSize = ([short = 0, long = 0]: readonly number[], next: SectionSettings['orientation']): void => {
    const [width, height] = next === 'landscape' ? [long, short] : [short, long]
    editor.setPage({ ...page, pageWidth: width, pageHeight: height, orientation: next })
  }
  const most = (side: (typeof MARGINS)[number][number]): number => {
    const [length, opposite] = {
      marginTop: [pageHeight, page.marginBottom],
      marginBottom: [pageHeight, page.marginTop],
      marginLeft: [pageWidth, page.marginRight],
      marginRight: [pageWidth, page.marginLeft],
    }[side] as [number, number]
    return length - opposite - LEAST_TEXT
  }
  return (
    <>
      <PanelRow>
        <Field label={t('paperSize')}>
          <Dropdown
            ariaLabel={t('paperSize')}
            value={paper ?? ''}
            options={[...(paper ? [] : [{ value: '', label: own }]), ...Object.keys(PAPERS).map(value => ({ value, label: value }))]}
            onPick={value => setSize(PAPERS[value] ?? size, orientation)}
          />
        </Field>
        <Field label={t('orientation')}>
          <Dropdown
            ariaLabel={t('orientation')}
            value={orientation}
            options={(['portrait', 'landscape'] as const).map(value => ({ value, label: t(value) }))}
            onPick={value => setSize(size, value as SectionSettings['orientation'])}
          />
        </Field>
      </PanelRow>
      {MARGINS.map(row => (
        <PanelRow key={row[0]}>
          {row.map(name => (
            <Field key={name} label={t(name)}>
              <NumberField
                unit="cm"
                step={0.1}
                least={0}
                most={most(name) / TWIPS_PER_CM}
                value={page[name] / TWIPS_PER_CM}
                onApply={length => editor.setPage({ ...page, [name]: Math.round(length * TWIPS_PER_CM) })}
              />
            </Field>
          ))}
        </PanelRow>
      ))}
    </>
  )
}
