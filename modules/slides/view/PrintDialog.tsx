// How the slides go to paper.

import { useState } from 'react'
import { PRINT_LAYOUTS, type PrintOptions } from '../../../main/hosts/slides/channels'
import { useStrings } from '../../../page/strings'
import { Checkbox, Dropdown, Field, FormDialog, Option } from '../../../page/ui'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesDesk } from '../desk/desk'
import { PaperPreview } from './PaperPreview'

/**
 * Taken from the print options, so the labels below must name every layout or the types do not
 * fit.
 */
type Layout = PrintOptions['layout']

interface PrintDialogProps {
  desk: SlidesDesk
  onPrint: (options: PrintOptions) => void
  onClose: () => void
}

/**
 * Holds the choices and gives the same options to the preview and to the printing, so both follow
 * one state. Submitting calls only onPrint; closing after it is left to the caller.
 */
export function PrintDialog({ desk, onPrint, onClose }: PrintDialogProps) {
  const t = useStrings(SLIDES_STRINGS)
  const [layout, setLayout] = useState<Layout>('full')
  // Kept while the full layout hides its checkbox, so it is as before when another layout is
  // picked again.
  const [isLandscape, setLandscape] = useState(false)
  const [hasFrame, setFrame] = useState(true)
  // The direction is left out for full slides. After landscape was ticked for notes, going back to
  // full gives { layout: 'full', hasFrame: true }, since spreading false adds nothing. The object
  // is new at each render, but the preview compares its content through the key, so equal options
  // do not draw again.
  const options = { layout, ...(layout !== 'full' && { isLandscape }), hasFrame }
  const labels: Record<Layout, string> = {
    full: t('printSlides'),
    notes: t('printNotes'),
    handout2: t('printHandout', { count: 2 }),
    handout3: t('printHandout', { count: 3 }),
    handout6: t('printHandout', { count: 6 }),
  }
  return (
    <FormDialog
      title={t('print')}
      submitLabel={t('print')}
      cancelLabel={t('cancel')}
      onCancel={onClose}
      size="large"
      hasTwoColumns
      onSubmit={() => onPrint(options)}
    >
      <div className="print-options">
        <Field label={t('printWhat')}>
          <Dropdown
            ariaLabel={t('printWhat')}
            value={layout}
            options={PRINT_LAYOUTS.map(value => ({ value, label: labels[value] }))}
            onPick={value => setLayout(value as Layout)}
          />
        </Field>
        {layout !== 'full' && (
          <Option>
            <Checkbox checked={isLandscape} onChange={event => setLandscape(event.target.checked)} />
            {t('landscape')}
          </Option>
        )}
        <Option>
          <Checkbox checked={hasFrame} onChange={event => setFrame(event.target.checked)} />
          {t('framed')}
        </Option>
      </div>
      <PaperPreview desk={desk} options={options} />
    </FormDialog>
  )
}
