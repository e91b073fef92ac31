// The few words that stand in the document itself, for things that can't be drawn. Drawings are made by plain functions that the
// editor calls, so the words are set when the page's language is known.

export interface DrawnWords {
  picture: string
  linkedPicture: string
  object: string
}

let words: DrawnWords = { picture: '', linkedPicture: '', object: '' }

export function setDrawnWords(next: DrawnWords): void {
  words = next
}

export function strings(): DrawnWords {
  return words
}
