import type { FormatStrings } from './en'

export const HI: FormatStrings = {
  format: 'फ़ॉर्मैट',
  selection: 'चयन',
  styles: 'शैलियाँ',
  document: 'दस्तावेज़',
  page: 'पृष्ठ',

  capitals: 'बड़े अक्षर',
  capitalsNone: 'जैसा लिखा गया',
  capitalsAll: 'सभी बड़े अक्षर',
  capitalsSmall: 'छोटे आकार के बड़े अक्षर',
  letterSpacing: 'अक्षरों की दूरी',

  lineAtLeast: 'कम से कम',
  lineExactly: 'ठीक',
  lineHeight: 'पंक्ति की ऊँचाई',
  keepNext: 'अगले अनुच्छेद के साथ रखें',
  keepLines: 'पंक्तियाँ साथ रखें',
  pageBreakBefore: 'नए पृष्ठ पर शुरू करें',

  newStyle: 'चयन से नई शैली',
  styleName: 'नाम',
  makeStyle: 'शैली बनाएँ',
  paragraphCount: '{count} अनुच्छेद',
  oneParagraph: '1 अनुच्छेद',

  numbering: 'क्रमांकन',
  numberFormat: 'संख्या',
  startAt: 'यहाँ से शुरू',
  numberAt: 'संख्या का स्थान',
  textAt: 'पाठ का स्थान',
  startAgain: 'यहाँ फिर से शुरू करें',
}
