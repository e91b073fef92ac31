export { EDIT_LABELS, EDIT_WORDS, type EditWord } from './edit-words'
