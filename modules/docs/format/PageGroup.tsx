// Paper, margins, columns, border, direction and start of the section with the cursor.

import { PAPERS, type PaperName } from '../../../common'
import type { SectionSettings } from '../../../main/docx'
import { useStrings } from '../../../page/strings'
import { Checkbox, Dropdown, Field, Option, PanelRow } from '../../../page/ui'
import { useStore, withOption } from '../../editor'
import { TWIPS_PER_CM } from '../look/lengths'
import { DOCS_STRINGS } from '../strings'
import type { GroupProps } from './group'
import { LengthField } from './LengthField'

const OFFERED: readonly PaperName[] = ['A3', 'A4', 'A5', 'Letter', 'Legal']
/** Sizes of the same paper differ by how they were rounded. */
const SAME_TWIPS = 20
const MARGINS = [
  ['marginTop', 'marginBottom'],
  ['marginLeft', 'marginRight'],
] as const
const OPPOSITE = { marginTop: 'marginBottom', marginBottom: 'marginTop', marginLeft: 'marginRight', marginRight: 'marginLeft' } as const
const LEAST_TEXT = 1440
const MOST_COLUMNS = 4
const STARTS = {
  nextPage: 'startNextPage',
  continuous: 'startContinuous',
  oddPage: 'startOddPage',
  evenPage: 'startEvenPage',
} as const

export function PageState({ desk: { editor } }: GroupProps) {
  return useStore(editor, () => {
    const { settings } = editor.sectionHere.section
    return paperOf(settings) ?? sizeInCm(settings)
  })
}

export function PageGroup({ desk }: GroupProps) {
  const { editor } = desk
  const t = useStrings(DOCS_STRINGS)
  const page = useStore(editor, () => editor.sectionHere.section.settings)
  const startType = useStore(editor, () => editor.sectionHere.section.startType)
  const { pageWidth, pageHeight, columns, colSpace = 0, colWidths, pageBorder = false, bidi = false } = page
  const paper = paperOf(page)
  const orientation = pageWidth > pageHeight ? 'landscape' : 'portrait'
  const set = (change: Partial<SectionSettings>): void => editor.setSectionHere({ settings: { ...page, ...change } })
  const setSize = ([short = 0, long = 0]: readonly number[], next: SectionSettings['orientation']): void => {
    const [width, height] = next === 'landscape' ? [long, short] : [short, long]
    set({ pageWidth: width, pageHeight: height, orientation: next })
  }
  return (
    <>
      <PanelRow>
        <Field label={t('paperSize')}>
          <Dropdown
            ariaLabel={t('paperSize')}
            value={paper ?? ''}
            options={[...(paper ? [] : [{ value: '', label: sizeInCm(page) }]), ...OFFERED.map(value => ({ value, label: value }))]}
            onPick={value => setSize(value in PAPERS ? twipsOf(value as PaperName) : uprightSize(page), orientation)}
          />
        </Field>
        <Field label={t('orientation')}>
          <Dropdown
            ariaLabel={t('orientation')}
            value={orientation}
            options={(['portrait', 'landscape'] as const).map(value => ({ value, label: t(value) }))}
            onPick={value => setSize(uprightSize(page), value as SectionSettings['orientation'])}
          />
        </Field>
      </PanelRow>
      {MARGINS.map(row => (
        <PanelRow key={row[0]}>
          {row.map(name => (
            <Field key={name} label={t(name)}>
              <LengthField
                least={0}
                mostTwips={(name === 'marginTop' || name === 'marginBottom' ? pageHeight : pageWidth) - page[OPPOSITE[name]] - LEAST_TEXT}
                twips={page[name]}
                onApply={margin => set({ [name]: margin })}
              />
            </Field>
          ))}
        </PanelRow>
      ))}
      <PanelRow>
        <Field label={t('columns')}>
          <Dropdown
            ariaLabel={t('columns')}
            value={String(columns)}
            options={withOption(
              Array.from({ length: MOST_COLUMNS }, (_, index) => ({ value: String(index + 1), label: String(index + 1) })),
              String(columns),
            )}
            onPick={value => set({ columns: Number(value), colWidths: undefined })}
          />
        </Field>
        {columns > 1 && !colWidths && (
          <Field label={t('columnGap')}>
            <LengthField
              least={0}
              mostTwips={(pageWidth - page.marginLeft - page.marginRight) / 2 / columns}
              twips={colSpace}
              onApply={gap => set({ colSpace: gap })}
            />
          </Field>
        )}
      </PanelRow>
      <Field label={t('sectionStart')}>
        <Dropdown
          ariaLabel={t('sectionStart')}
          value={startType}
          options={withOption(
            Object.entries(STARTS).map(([value, key]) => ({ value, label: t(key) })),
            startType,
          )}
          onPick={value => editor.setSectionHere({ startType: value })}
        />
      </Field>
      <Option>
        <Checkbox checked={pageBorder} onChange={event => set({ pageBorder: event.target.checked, pageBorderProps: undefined })} />
        {t('pageBorder')}
      </Option>
      <Option>
        <Checkbox checked={bidi} onChange={event => set({ bidi: event.target.checked })} />
        {t('pageRightToLeft')}
      </Option>
    </>
  )
}

function uprightSize({ pageWidth, pageHeight }: SectionSettings): number[] {
  return [pageWidth, pageHeight].toSorted((a, b) => a - b)
}

function paperOf(page: SectionSettings): PaperName | undefined {
  const size = uprightSize(page)
  return OFFERED.find(name => twipsOf(name).every((length, side) => Math.abs(length - size[side]!) < SAME_TWIPS))
}

function twipsOf(name: PaperName): number[] {
  const { width, height } = PAPERS[name]
  return [width, height].map(inches => Math.round(inches * 1440))
}

function sizeInCm(page: SectionSettings): string {
  return uprightSize(page)
    .map(length => (length / TWIPS_PER_CM).toFixed(1))
    .join(' × ')
}
