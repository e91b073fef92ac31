/*
 * The Hindi words of the Markdown editor, under the same keys as the English ones.
 */
import type { MarkdownStrings } from './en'

/**
 * Counts follow a colon, so one string serves every number. In openFailed and picturesLeftOut too,
 * the value comes last, after the whole sentence.
 */
export const WORDS: MarkdownStrings = {
  paragraphStyle: 'अनुच्छेद शैली',
  plainText: 'पाठ',
  code: 'कोड',
  taskList: 'कार्य सूची',
  quote: 'उद्धरण',
  codeBlock: 'कोड ब्लॉक',
  formula: 'सूत्र',
  rule: 'क्षैतिज रेखा',
  view: 'दृश्य',
  textView: 'पाठ',
  splitView: 'पाठ और पूर्वावलोकन',
  previewView: 'पूर्वावलोकन',
  linkText: 'लिंक का पाठ',
  column: 'स्तंभ {number}',
  words: 'शब्द: {count}',
  characters: 'वर्ण: {count}',
  previewStuck: 'यह पाठ पूर्वावलोकन के लिए बहुत जटिल है। आप लिखना जारी रख सकते हैं।',
  placeholder: 'लिखना शुरू करें…',
  openFailed: 'दस्तावेज़ नहीं खोला जा सका: {error}',
  picturesLeftOut: 'जो चित्र नहीं मिले और नए दस्तावेज़ में नहीं हैं: {names}',
}
