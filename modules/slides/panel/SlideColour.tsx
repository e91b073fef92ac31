/*
 * Puts the palette of the deck into a ColourField and brings both ways of picking together in
 * onPick; the hex of a free colour comes without "#", so it is added here.
 */
import type { ComponentProps } from 'react'
import { useStrings } from '../../../page/strings'
import { ColourField } from '../../../page/ui'
import type { DeckEditor } from '../deck/deck-editor'
import { SLIDES_STRINGS } from '../strings'
import { slidePalette } from './palette'

interface SlideColourProps extends Pick<ComponentProps<typeof ColourField>, 'label' | 'current' | 'none'> {
  editor: DeckEditor
  /** Gets "#RRGGBB". */
  onPick: (colour: string) => void
}

/** A colour of the theme, of the slide, or any other one. */
export function SlideColour({ editor, current, onPick, ...field }: SlideColourProps) {
  const t = useStrings(SLIDES_STRINGS)
  // Cutting to seven characters drops an alpha part: "#4472c4ff" becomes "#4472C4".
  return (
    <ColourField
      {...field}
      groups={slidePalette(editor, t)}
      current={current && current.slice(0, 7).toUpperCase()}
      onPick={onPick}
      onPickOther={hex => onPick(`#${hex}`)}
    />
  )
}
