/**
 * English colour words, whose keys form the type that the other languages' tables must fill.
 */
export const WORDS = {
  black: 'black',
  white: 'white',
  grey: 'grey',
  red: 'red',
  orange: 'orange',
  yellow: 'yellow',
  green: 'green',
  turquoise: 'turquoise',
  blue: 'blue',
  purple: 'purple',
  pink: 'pink',
  brown: 'brown',
  light: 'light {colour}',
  dark: 'dark {colour}',
}

export type ColourWord = keyof typeof WORDS
