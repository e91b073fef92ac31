// The words of the editor's dialogs, messages and refusals in every language. Those of its menus are in `menu`.

import { createI18n, getUiLang, type StringTables, type TextParams } from '../../../common'

const EN = {
  dlgOpenDoc: 'Open Document',
  errNotDocx: '“{name}” is not a Word document',
  errWrongPassword: 'The password is incorrect',
}

export const DIALOG_TEXTS: StringTables<keyof typeof EN> = {
  en: EN,
  zh: {
    dlgOpenDoc: '打开文档',
    errNotDocx: '“{name}”不是 Word 文档',
    errWrongPassword: '密码不正确',
  },
  ja: {
    dlgOpenDoc: '文書を開く',
    errNotDocx: '「{name}」は Word 文書ではありません',
    errWrongPassword: 'パスワードが正しくありません',
  },
  ko: {
    dlgOpenDoc: '문서 열기',
    errNotDocx: '“{name}”은(는) Word 문서가 아닙니다',
    errWrongPassword: '암호가 올바르지 않습니다',
  },
  fr: {
    dlgOpenDoc: 'Ouvrir un document',
    errNotDocx: "« {name} » n'est pas un document Word",
    errWrongPassword: 'Le mot de passe est incorrect',
  },
  de: {
    dlgOpenDoc: 'Dokument öffnen',
    errNotDocx: '„{name}“ ist kein Word-Dokument',
    errWrongPassword: 'Das Kennwort ist falsch',
  },
  es: {
    dlgOpenDoc: 'Abrir documento',
    errNotDocx: '«{name}» no es un documento de Word',
    errWrongPassword: 'La contraseña es incorrecta',
  },
  th: {
    dlgOpenDoc: 'เปิดเอกสาร',
    errNotDocx: '“{name}” ไม่ใช่เอกสาร Word',
    errWrongPassword: 'รหัสผ่านไม่ถูกต้อง',
  },
  id: {
    dlgOpenDoc: 'Buka Dokumen',
    errNotDocx: '“{name}” bukan dokumen Word',
    errWrongPassword: 'Kata sandi salah',
  },
  ru: {
    dlgOpenDoc: 'Открыть документ',
    errNotDocx: '«{name}» не является документом Word',
    errWrongPassword: 'Неверный пароль',
  },
  ar: {
    dlgOpenDoc: 'فتح مستند',
    errNotDocx: '‏«{name}» ليس مستند Word',
    errWrongPassword: 'كلمة المرور غير صحيحة',
  },
  pt: {
    dlgOpenDoc: 'Abrir documento',
    errNotDocx: '«{name}» não é um documento do Word',
    errWrongPassword: 'A palavra-passe está incorreta',
  },
  it: {
    dlgOpenDoc: 'Apri documento',
    errNotDocx: '“{name}” non è un documento Word',
    errWrongPassword: 'La password non è corretta',
  },
  pl: {
    dlgOpenDoc: 'Otwórz dokument',
    errNotDocx: '„{name}” nie jest dokumentem programu Word',
    errWrongPassword: 'Hasło jest nieprawidłowe',
  },
  nl: {
    dlgOpenDoc: 'Document openen',
    errNotDocx: '‘{name}’ is geen Word-document',
    errWrongPassword: 'Het wachtwoord is onjuist',
  },
  ms: {
    dlgOpenDoc: 'Buka Dokumen',
    errNotDocx: '“{name}” bukan dokumen Word',
    errWrongPassword: 'Kata laluan tidak betul',
  },
  he: {
    dlgOpenDoc: 'פתיחת מסמך',
    errNotDocx: '‏”{name}“ אינו מסמך Word',
    errWrongPassword: 'הסיסמה שגויה',
  },
  hi: {
    dlgOpenDoc: 'दस्तावेज़ खोलें',
    errNotDocx: '“{name}” Word दस्तावेज़ नहीं है',
    errWrongPassword: 'पासवर्ड गलत है',
  },
  'zh-TW': {
    dlgOpenDoc: '開啟文件',
    errNotDocx: '「{name}」不是 Word 文件',
    errWrongPassword: '密碼不正確',
  },
}

const translate = createI18n(DIALOG_TEXTS)

export function tDocs(key: keyof typeof EN, params?: TextParams): string {
  return translate(getUiLang(), key, params)
}
