// Colours that go together, in the order of a theme: background and text, both again, six accents, links and visited links.

import { USUAL_COLORS } from '../../book/theme'

export const PALETTES = {
  usual: USUAL_COLORS,
  blue: '#ffffff #000000 #dfe9f3 #17375e #1f5fa8 #3d9bd1 #14807a #7a90ad #5b6bb5 #8cc0dc #1f5fa8 #6a4c93'.split(' '),
  green: '#ffffff #000000 #e7efe4 #2b4634 #3f7d4e #9ab04a #2f8f83 #c9a53a #6b8f9c #a5714a #22724f #75608a'.split(' '),
  warm: '#ffffff #000000 #f5ece2 #54382c #b5502f #e09a3c #8c3b4a #7a8450 #d8bd5a #5f7f95 #a5482a #7a4a6a'.split(' '),
  violet: '#ffffff #000000 #ede8f3 #3a2f55 #6b4fa0 #b0559c #4f7fc0 #d78f6b #3fa09a #a293c4 #5a3fa0 #96467f'.split(' '),
  grey: '#ffffff #000000 #ebebeb #3c3c3c #4d4d4d #8a8a8a #2f5f8f #b5b5b5 #6b6b6b #8fa9c2 #2f5f8f #6b6b6b'.split(' '),
}
