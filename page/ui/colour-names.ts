// What a colour is called, for those who cannot see it or cannot tell it from others.

import type { Texts } from '../strings'
import type { ColourWord } from './colour-words'
import { hsvOf } from './colours'

/** Up to which hue, in degrees. */
const HUES: readonly (readonly [number, ColourWord])[] = [
  [15, 'red'],
  [45, 'orange'],
  [70, 'yellow'],
  [165, 'green'],
  [195, 'turquoise'],
  [255, 'blue'],
  [300, 'purple'],
  [345, 'pink'],
  [360, 'red'],
]

/**
 * Names a colour by its channel spread and lightness: 1F3864 has lightness of about 0.26 and a hue
 * of about 218, so it is dark blue.
 */
export function colourName(hex: string, t: Texts<ColourWord>): string {
  const { hue, saturation, brightness } = hsvOf(hex)
  // Halfway between the strongest and the weakest channel.
  const lightness = brightness * (1 - saturation / 2)
  // The product is the spread between those channels; below 0.08 a hue would hardly be seen.
  const name = saturation * brightness < 0.08 ? greyName(lightness, t) : hueName(hue, lightness, t)
  return name.charAt(0).toUpperCase() + name.slice(1)
}

/**
 * F2F2F2, at about 0.95, stays under the limit for white and becomes light grey.
 */
function greyName(lightness: number, t: Texts<ColourWord>): string {
  if (lightness < 0.1) return t('black')
  if (lightness > 0.96) return t('white')
  return shaded('grey', lightness, t)
}

function hueName(hue: number, lightness: number, t: Texts<ColourWord>): string {
  // hsvOf keeps hue below 360, so an entry is found.
  const word = HUES.find(([most]) => hue < most)![1]
  return word === 'orange' && lightness < 0.4 ? t('brown') : shaded(word, lightness, t)
}

function shaded(word: ColourWord, lightness: number, t: Texts<ColourWord>): string {
  if (lightness > 0.7) return t('light', { colour: t(word) })
  return lightness < 0.32 ? t('dark', { colour: t(word) }) : t(word)
}
