import type { FormatStrings } from './en'

export const FR: FormatStrings = {
  format: 'Format',
  selection: 'Sélection',
  styles: 'Styles',
  document: 'Document',
  page: 'Page',

  capitals: 'Majuscules',
  capitalsNone: 'Comme saisi',
  capitalsAll: 'Tout en majuscules',
  capitalsSmall: 'Petites capitales',
  letterSpacing: 'Espacement des lettres',

  lineAtLeast: 'Au moins',
  lineExactly: 'Exactement',
  lineHeight: 'Hauteur de ligne',
  keepNext: 'Garder avec le paragraphe suivant',
  keepLines: 'Garder les lignes ensemble',
  pageBreakBefore: 'Commencer sur une nouvelle page',

  newStyle: 'Nouveau style à partir de la sélection',
  styleName: 'Nom',
  makeStyle: 'Créer le style',
  paragraphCount: '{count} paragraphes',
  oneParagraph: '1 paragraphe',

  numbering: 'Numérotation',
  numberFormat: 'Numéro',
  startAt: 'Commencer à',
  numberAt: 'Numéro à',
  textAt: 'Texte à',
  startAgain: 'Recommencer ici',
}
