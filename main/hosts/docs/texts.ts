// The words of the editor's dialogs, messages and refusals in every language. Those of its menus are in `menu`.

import { createI18n, getUiLang, type StringTables, type TextParams } from '../../../common'

const EN = {
  dlgOpenDoc: 'Open Document',
  dlgInsertImage: 'Insert Image',
  errNotDocx: '“{name}” is not a Word document',
  errDamaged: '“{name}” is damaged and cannot be opened',
  errWrongPassword: 'The password is incorrect',
}

export const DIALOG_TEXTS: StringTables<keyof typeof EN> = {
  en: EN,
  zh: {
    dlgOpenDoc: '打开文档',
    dlgInsertImage: '插入图片',
    errNotDocx: '“{name}”不是 Word 文档',
    errDamaged: '“{name}”已损坏，无法打开',
    errWrongPassword: '密码不正确',
  },
  ja: {
    dlgOpenDoc: '文書を開く',
    dlgInsertImage: '画像を挿入',
    errNotDocx: '「{name}」は Word 文書ではありません',
    errDamaged: '「{name}」は破損しているため開けません',
    errWrongPassword: 'パスワードが正しくありません',
  },
  ko: {
    dlgOpenDoc: '문서 열기',
    dlgInsertImage: '이미지 삽입',
    errNotDocx: '“{name}”은(는) Word 문서가 아닙니다',
    errDamaged: '“{name}”이(가) 손상되어 열 수 없습니다',
    errWrongPassword: '암호가 올바르지 않습니다',
  },
  fr: {
    dlgOpenDoc: 'Ouvrir un document',
    dlgInsertImage: 'Insérer une image',
    errNotDocx: "« {name} » n'est pas un document Word",
    errDamaged: '« {name} » est endommagé et ne peut pas être ouvert',
    errWrongPassword: 'Le mot de passe est incorrect',
  },
  de: {
    dlgOpenDoc: 'Dokument öffnen',
    dlgInsertImage: 'Bild einfügen',
    errNotDocx: '„{name}“ ist kein Word-Dokument',
    errDamaged: '„{name}“ ist beschädigt und kann nicht geöffnet werden',
    errWrongPassword: 'Das Kennwort ist falsch',
  },
  es: {
    dlgOpenDoc: 'Abrir documento',
    dlgInsertImage: 'Insertar imagen',
    errNotDocx: '«{name}» no es un documento de Word',
    errDamaged: '«{name}» está dañado y no se puede abrir',
    errWrongPassword: 'La contraseña es incorrecta',
  },
  th: {
    dlgOpenDoc: 'เปิดเอกสาร',
    dlgInsertImage: 'แทรกรูปภาพ',
    errNotDocx: '“{name}” ไม่ใช่เอกสาร Word',
    errDamaged: '“{name}” เสียหายและไม่สามารถเปิดได้',
    errWrongPassword: 'รหัสผ่านไม่ถูกต้อง',
  },
  id: {
    dlgOpenDoc: 'Buka Dokumen',
    dlgInsertImage: 'Sisipkan Gambar',
    errNotDocx: '“{name}” bukan dokumen Word',
    errDamaged: '“{name}” rusak dan tidak dapat dibuka',
    errWrongPassword: 'Kata sandi salah',
  },
  ru: {
    dlgOpenDoc: 'Открыть документ',
    dlgInsertImage: 'Вставить изображение',
    errNotDocx: '«{name}» не является документом Word',
    errDamaged: 'Файл «{name}» повреждён, его нельзя открыть',
    errWrongPassword: 'Неверный пароль',
  },
  ar: {
    dlgOpenDoc: 'فتح مستند',
    dlgInsertImage: 'إدراج صورة',
    errNotDocx: '‏«{name}» ليس مستند Word',
    errDamaged: '‏«{name}» تالف ولا يمكن فتحه',
    errWrongPassword: 'كلمة المرور غير صحيحة',
  },
  pt: {
    dlgOpenDoc: 'Abrir Documento',
    dlgInsertImage: 'Inserir Imagem',
    errNotDocx: '“{name}” não é um documento do Word',
    errDamaged: '“{name}” está danificado e não pode ser aberto',
    errWrongPassword: 'A senha está incorreta',
  },
  it: {
    dlgOpenDoc: 'Apri documento',
    dlgInsertImage: 'Inserisci immagine',
    errNotDocx: '“{name}” non è un documento Word',
    errDamaged: '“{name}” è danneggiato e non può essere aperto',
    errWrongPassword: 'La password non è corretta',
  },
  pl: {
    dlgOpenDoc: 'Otwórz dokument',
    dlgInsertImage: 'Wstaw obraz',
    errNotDocx: '„{name}” nie jest dokumentem programu Word',
    errDamaged: 'Plik „{name}” jest uszkodzony i nie można go otworzyć',
    errWrongPassword: 'Hasło jest nieprawidłowe',
  },
  nl: {
    dlgOpenDoc: 'Document openen',
    dlgInsertImage: 'Afbeelding invoegen',
    errNotDocx: '‘{name}’ is geen Word-document',
    errDamaged: '‘{name}’ is beschadigd en kan niet worden geopend',
    errWrongPassword: 'Het wachtwoord is onjuist',
  },
  ms: {
    dlgOpenDoc: 'Buka Dokumen',
    dlgInsertImage: 'Sisipkan Imej',
    errNotDocx: '“{name}” bukan dokumen Word',
    errDamaged: '“{name}” rosak dan tidak dapat dibuka',
    errWrongPassword: 'Kata laluan tidak betul',
  },
  he: {
    dlgOpenDoc: 'פתח מסמך',
    dlgInsertImage: 'הוסף תמונה',
    errNotDocx: '‏”{name}“ אינו מסמך Word',
    errDamaged: '‏”{name}“ פגום ואי אפשר לפתוח אותו',
    errWrongPassword: 'הסיסמה שגויה',
  },
  hi: {
    dlgOpenDoc: 'दस्तावेज़ खोलें',
    dlgInsertImage: 'छवि डालें',
    errNotDocx: '“{name}” Word दस्तावेज़ नहीं है',
    errDamaged: '“{name}” क्षतिग्रस्त है और खोला नहीं जा सकता',
    errWrongPassword: 'पासवर्ड गलत है',
  },
  'zh-TW': {
    dlgOpenDoc: '開啟文件',
    dlgInsertImage: '插入圖片',
    errNotDocx: '「{name}」不是 Word 文件',
    errDamaged: '「{name}」已損毀，無法開啟',
    errWrongPassword: '密碼不正確',
  },
}

const translate = createI18n(DIALOG_TEXTS)

export function tDocs(key: keyof typeof EN, params?: TextParams): string {
  return translate(getUiLang(), key, params)
}
