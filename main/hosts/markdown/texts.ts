// The words of the editor's dialogs in every language. What its menus say comes from the shell.

import { createI18n, getUiLang, type StringTables } from '../../../common'

const EN = {
  dlgSaveTitle: 'Save Markdown Document',
  dlgPickImage: 'Choose an Image',
  untitledFile: 'Untitled',
}

const TEXTS: StringTables<keyof typeof EN> = {
  en: EN,
  zh: {
    dlgSaveTitle: '保存 Markdown 文档',
    dlgPickImage: '选择图片',
    untitledFile: '未命名文档',
  },
  ja: {
    dlgSaveTitle: 'Markdown ドキュメントを保存',
    dlgPickImage: '画像を選択',
    untitledFile: '無題',
  },
  ko: {
    dlgSaveTitle: 'Markdown 문서 저장',
    dlgPickImage: '이미지 선택',
    untitledFile: '제목 없음',
  },
  fr: {
    dlgSaveTitle: 'Enregistrer le document Markdown',
    dlgPickImage: 'Choisir une image',
    untitledFile: 'Sans titre',
  },
  de: {
    dlgSaveTitle: 'Markdown-Dokument speichern',
    dlgPickImage: 'Bild auswählen',
    untitledFile: 'Unbenannt',
  },
  es: {
    dlgSaveTitle: 'Guardar documento Markdown',
    dlgPickImage: 'Elegir imagen',
    untitledFile: 'Sin título',
  },
  th: {
    dlgSaveTitle: 'บันทึกเอกสาร Markdown',
    dlgPickImage: 'เลือกรูปภาพ',
    untitledFile: 'ไม่มีชื่อ',
  },
  id: {
    dlgSaveTitle: 'Simpan dokumen Markdown',
    dlgPickImage: 'Pilih gambar',
    untitledFile: 'Tanpa judul',
  },
  ru: {
    dlgSaveTitle: 'Сохранить документ Markdown',
    dlgPickImage: 'Выберите изображение',
    untitledFile: 'Без названия',
  },
  ar: {
    dlgSaveTitle: 'حفظ مستند Markdown',
    dlgPickImage: 'اختر صورة',
    untitledFile: 'بدون عنوان',
  },
  pt: {
    dlgSaveTitle: 'Guardar documento Markdown',
    dlgPickImage: 'Escolher imagem',
    untitledFile: 'Sem título',
  },
  it: {
    dlgSaveTitle: 'Salva documento Markdown',
    dlgPickImage: 'Scegli immagine',
    untitledFile: 'Senza titolo',
  },
  pl: {
    dlgSaveTitle: 'Zapisz dokument Markdown',
    dlgPickImage: 'Wybierz obraz',
    untitledFile: 'Bez tytułu',
  },
  nl: {
    dlgSaveTitle: 'Markdown-document opslaan',
    dlgPickImage: 'Kies een afbeelding',
    untitledFile: 'Naamloos',
  },
  ms: {
    dlgSaveTitle: 'Simpan dokumen Markdown',
    dlgPickImage: 'Pilih imej',
    untitledFile: 'Tanpa tajuk',
  },
  he: {
    dlgSaveTitle: 'שמירת מסמך Markdown',
    dlgPickImage: 'בחרו תמונה',
    untitledFile: 'ללא שם',
  },
  hi: {
    dlgSaveTitle: 'Markdown दस्तावेज़ सहेजें',
    dlgPickImage: 'छवि चुनें',
    untitledFile: 'शीर्षकहीन',
  },
  'zh-TW': {
    dlgSaveTitle: '儲存 Markdown 文件',
    dlgPickImage: '選擇圖片',
    untitledFile: '未命名文件',
  },
}

const translate = createI18n(TEXTS)

export function tMarkdown(key: keyof typeof EN): string {
  return translate(getUiLang(), key)
}
