// The words of the editor's dialogs in every language. What its menus say comes from the shell.

import { createI18n, getUiLang, joinTables, makeTables, type StringTables } from '../../../common'
import { SHARED_WORDS } from '../../../common/texts'

const EN = {
  dlgSaveTitle: 'Save Markdown Document',
  dlgPickImage: 'Choose an Image',
}

const TEXTS: StringTables<keyof typeof EN> = {
  en: EN,
  zh: {
    dlgSaveTitle: '保存 Markdown 文档',
    dlgPickImage: '选择图片',
  },
  ja: {
    dlgSaveTitle: 'Markdown ドキュメントを保存',
    dlgPickImage: '画像を選択',
  },
  ko: {
    dlgSaveTitle: 'Markdown 문서 저장',
    dlgPickImage: '이미지 선택',
  },
  fr: {
    dlgSaveTitle: 'Enregistrer le document Markdown',
    dlgPickImage: 'Choisir une image',
  },
  de: {
    dlgSaveTitle: 'Markdown-Dokument speichern',
    dlgPickImage: 'Bild auswählen',
  },
  es: {
    dlgSaveTitle: 'Guardar documento Markdown',
    dlgPickImage: 'Elegir imagen',
  },
  th: {
    dlgSaveTitle: 'บันทึกเอกสาร Markdown',
    dlgPickImage: 'เลือกรูปภาพ',
  },
  id: {
    dlgSaveTitle: 'Simpan dokumen Markdown',
    dlgPickImage: 'Pilih gambar',
  },
  ru: {
    dlgSaveTitle: 'Сохранить документ Markdown',
    dlgPickImage: 'Выберите изображение',
  },
  ar: {
    dlgSaveTitle: 'حفظ مستند Markdown',
    dlgPickImage: 'اختر صورة',
  },
  pt: {
    dlgSaveTitle: 'Guardar documento Markdown',
    dlgPickImage: 'Escolher imagem',
  },
  it: {
    dlgSaveTitle: 'Salva documento Markdown',
    dlgPickImage: 'Scegli immagine',
  },
  pl: {
    dlgSaveTitle: 'Zapisz dokument Markdown',
    dlgPickImage: 'Wybierz obraz',
  },
  nl: {
    dlgSaveTitle: 'Markdown-document opslaan',
    dlgPickImage: 'Kies een afbeelding',
  },
  ms: {
    dlgSaveTitle: 'Simpan dokumen Markdown',
    dlgPickImage: 'Pilih imej',
  },
  he: {
    dlgSaveTitle: 'שמירת מסמך Markdown',
    dlgPickImage: 'בחירת תמונה',
  },
  hi: {
    dlgSaveTitle: 'Markdown दस्तावेज़ सहेजें',
    dlgPickImage: 'छवि चुनें',
  },
  'zh-TW': {
    dlgSaveTitle: '儲存 Markdown 文件',
    dlgPickImage: '選擇圖片',
  },
}

const SHARED = makeTables(lang => ({ untitledFile: SHARED_WORDS[lang].untitled }))

const translate = createI18n(joinTables(TEXTS, SHARED))

export function tMarkdown(key: keyof typeof EN | 'untitledFile'): string {
  return translate(getUiLang(), key)
}
