import type { DocsStrings } from './en'

export const HI: DocsStrings = {
  untitled: 'दस्तावेज़',

  pageOf: '{pages} में से पृष्ठ {page}',
  pagesSoFar: 'पृष्ठ {page}',
  printing: 'पृष्ठ तैयार किए जा रहे हैं…',

  style: 'शैली',
  normalText: 'सामान्य पाठ',
  clauses: 'क्रमांकित खंड (1, 1.1, 1.1.1)',
  indentMore: 'इंडेंट बढ़ाएँ',
  indentLess: 'इंडेंट घटाएँ',
  rightToLeft: 'दाएँ से बाएँ अनुच्छेद',

  tableSize: '{columns} कॉलम और {rows} पंक्तियों की तालिका',
  rowAbove: 'ऊपर पंक्ति डालें',
  rowBelow: 'नीचे पंक्ति डालें',
  columnLeft: 'पहले कॉलम डालें',
  columnRight: 'बाद में कॉलम डालें',
  deleteRow: 'पंक्ति हटाएँ',
  deleteColumn: 'कॉलम हटाएँ',
  deleteTable: 'तालिका हटाएँ',
  mergeCells: 'सेल मिलाएँ',
  splitCell: 'सेल विभाजित करें',
  headerRow: 'पहली पंक्ति हर पृष्ठ पर दोहराएँ',
  cellColour: 'सेल का रंग',

  linkAddress: 'पता',
  linkHint: 'वेब पता या ईमेल पता',
  removeLink: 'लिंक हटाएँ',
  linkRefused: 'यह न तो वेब पता है और न ही ईमेल पता।',

  indentStart: 'पाठ से पहले इंडेंट',
  indentEnd: 'पाठ के बाद इंडेंट',
  firstLine: 'पहली पंक्ति',
  spaceBefore: 'ऊपर की जगह',
  spaceAfter: 'नीचे की जगह',

  paperSize: 'काग़ज़ का आकार',
  orientation: 'अभिविन्यास',
  portrait: 'खड़ा',
  landscape: 'आड़ा',
  marginTop: 'ऊपरी हाशिया',
  marginBottom: 'निचला हाशिया',
  marginLeft: 'बायाँ हाशिया',
  marginRight: 'दायाँ हाशिया',

  words: 'शब्द',
  characters: 'वर्ण',
  charactersNoSpaces: 'बिना रिक्त स्थान के वर्ण',
  paragraphs: 'अनुच्छेद',
  pages: 'पृष्ठ',

  author: 'लेखक',
  readOnly: 'यह दस्तावेज़ सुरक्षित है: इसे पढ़ा जा सकता है, बदला नहीं जा सकता।',
  reply: 'जवाब दें',
  deleteComment: 'टिप्पणी हटाएँ',
  acceptAll: 'सभी बदलाव स्वीकारें',
  rejectAll: 'सभी बदलाव अस्वीकारें',
  trackChanges: 'बदलाव ट्रैक करें',

  linkedPicture: 'लिंक किया गया चित्र',
  object: 'ऑब्जेक्ट',
}
