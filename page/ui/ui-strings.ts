// Words that stand in the controls themselves.

import type { StringTables } from '../../common'

/**
 * This table is the source of the keys as well as the English text: `UI_STRINGS` takes its key
 * type from it. A new word therefore starts here and then goes into the other tables under the
 * same key.
 */
const EN = {
  otherColour: 'Other colour…',
  shade: 'Shade',
  hue: 'Hue',
  colourCode: 'Colour code',
}

/**
 * Entries are found by language code; `zh` holds Simplified and `zh-TW` Traditional Chinese, the
 * latter quoted because of its hyphen. `shade` is translated by meaning rather than by word:
 * Japanese, Russian, Polish and Hebrew name brightness and saturation. The ellipsis at the end of
 * `otherColour` is a single character in all tables, so keep it that way when adding a language.
 */
export const UI_STRINGS: StringTables<keyof typeof EN> = {
  en: EN,
  zh: { otherColour: '其他颜色…', shade: '明暗', hue: '色相', colourCode: '颜色代码' },
  'zh-TW': { otherColour: '其他色彩…', shade: '明暗', hue: '色相', colourCode: '色彩代碼' },
  ja: { otherColour: 'その他の色…', shade: '明るさと鮮やかさ', hue: '色相', colourCode: 'カラーコード' },
  ko: { otherColour: '다른 색…', shade: '명암', hue: '색조', colourCode: '색상 코드' },
  fr: { otherColour: 'Autre couleur…', shade: 'Nuance', hue: 'Teinte', colourCode: 'Code de la couleur' },
  de: { otherColour: 'Andere Farbe…', shade: 'Abstufung', hue: 'Farbton', colourCode: 'Farbcode' },
  es: { otherColour: 'Otro color…', shade: 'Intensidad', hue: 'Tono', colourCode: 'Código del color' },
  th: { otherColour: 'สีอื่น…', shade: 'ความเข้มสี', hue: 'เฉดสี', colourCode: 'รหัสสี' },
  id: { otherColour: 'Warna lain…', shade: 'Tingkat warna', hue: 'Rona', colourCode: 'Kode warna' },
  ru: { otherColour: 'Другой цвет…', shade: 'Насыщенность и яркость', hue: 'Оттенок', colourCode: 'Код цвета' },
  ar: { otherColour: 'لون آخر…', shade: 'درجة اللون', hue: 'تدرج اللون', colourCode: 'رمز اللون' },
  pt: { otherColour: 'Outra cor…', shade: 'Tonalidade', hue: 'Matiz', colourCode: 'Código da cor' },
  it: { otherColour: 'Altro colore…', shade: 'Sfumatura', hue: 'Tonalità', colourCode: 'Codice colore' },
  pl: { otherColour: 'Inny kolor…', shade: 'Nasycenie i jasność', hue: 'Odcień', colourCode: 'Kod koloru' },
  nl: { otherColour: 'Andere kleur…', shade: 'Schakering', hue: 'Kleurtoon', colourCode: 'Kleurcode' },
  ms: { otherColour: 'Warna lain…', shade: 'Tona', hue: 'Rona', colourCode: 'Kod warna' },
  he: { otherColour: 'צבע אחר…', shade: 'בהירות ורוויה', hue: 'גוון', colourCode: 'קוד הצבע' },
  hi: { otherColour: 'अन्य रंग…', shade: 'रंग की गहराई', hue: 'रंगत', colourCode: 'रंग कोड' },
}
