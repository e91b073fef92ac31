import type { StringTables } from '../../common'

const EN = { notShownYet: 'This version of {brand} shows only the name of this document. It stays as it is.' }

export const PLAIN_STRINGS: StringTables<keyof typeof EN> = {
  en: EN,
  pt: { notShownYet: 'Esta versão do {brand} mostra apenas o nome deste documento. Ele permanece como está.' },
  ru: { notShownYet: 'Эта версия {brand} показывает только название документа. Сам документ не меняется.' },
  zh: { notShownYet: '此版本的 {brand} 仅显示该文档的名称。文档内容保持不变。' },
  'zh-TW': { notShownYet: '此版本的 {brand} 僅顯示該文件的名稱。文件內容保持不變。' },
  ja: { notShownYet: 'このバージョンの {brand} では、この文書の名前だけを表示します。文書は変更されません。' },
  ko: { notShownYet: '이 버전의 {brand}은(는) 이 문서의 이름만 표시합니다. 문서는 그대로 유지됩니다.' },
  fr: { notShownYet: 'Cette version de {brand} n’affiche que le nom de ce document. Il reste inchangé.' },
  de: { notShownYet: 'Diese Version von {brand} zeigt nur den Namen dieses Dokuments. Es bleibt unverändert.' },
  es: { notShownYet: 'Esta versión de {brand} solo muestra el nombre de este documento. El documento no cambia.' },
  th: { notShownYet: '{brand} เวอร์ชันนี้แสดงเฉพาะชื่อของเอกสารนี้ เอกสารจะคงอยู่ตามเดิม' },
  id: { notShownYet: 'Versi {brand} ini hanya menampilkan nama dokumen ini. Dokumennya tidak berubah.' },
  ar: { notShownYet: 'يعرض هذا الإصدار من {brand} اسم هذا المستند فقط، ويبقى المستند كما هو.' },
  it: { notShownYet: 'Questa versione di {brand} mostra solo il nome di questo documento, che resta invariato.' },
  pl: { notShownYet: 'Ta wersja {brand} pokazuje tylko nazwę tego dokumentu. Dokument pozostaje bez zmian.' },
  nl: { notShownYet: 'Deze versie van {brand} toont alleen de naam van dit document. Het document blijft ongewijzigd.' },
  ms: { notShownYet: 'Versi {brand} ini hanya memaparkan nama dokumen ini. Dokumen kekal seperti sedia ada.' },
  he: { notShownYet: 'גרסה זו של {brand} מציגה רק את שם המסמך. המסמך נשאר כפי שהוא.' },
  hi: { notShownYet: '{brand} का यह संस्करण इस दस्तावेज़ का केवल नाम दिखाता है। दस्तावेज़ जैसा है वैसा ही रहता है।' },
}
