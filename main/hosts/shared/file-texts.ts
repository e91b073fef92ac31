// What every editor's host says of files that it writes, in every language.

import { createI18n, getUiLang, type StringTables } from '../../../common'

const EN = {
  extModifiedMsg: 'The file has been modified by another program.',
  extModifiedDetail: 'Save anyway and overwrite the changes on disk?',
  btnOverwrite: 'Overwrite',
  errDiskFull: 'There is not enough space on the disk',
  errNoAccess: 'You are not allowed to write to this place',
  errFolderGone: 'The folder no longer exists. Save the document in another one',
}

export type FileTextKey = keyof typeof EN

const TEXTS: StringTables<FileTextKey> = {
  en: EN,
  zh: {
    extModifiedMsg: '文件已被其他程序修改。',
    extModifiedDetail: '仍要保存并覆盖磁盘上的更改吗？',
    btnOverwrite: '覆盖',
    errDiskFull: '磁盘空间不足',
    errNoAccess: '没有写入此位置的权限',
    errFolderGone: '该文件夹已不存在，请将文档保存到其他文件夹',
  },
  ja: {
    extModifiedMsg: 'ファイルは別のプログラムによって変更されました。',
    extModifiedDetail: 'このまま保存して、ディスク上の変更を上書きしますか？',
    btnOverwrite: '上書き',
    errDiskFull: 'ディスクの空き容量が足りません',
    errNoAccess: 'この場所に書き込む権限がありません',
    errFolderGone: 'フォルダーが存在しません。別のフォルダーに文書を保存してください',
  },
  ko: {
    extModifiedMsg: '다른 프로그램이 파일을 수정했습니다.',
    extModifiedDetail: '그래도 저장하여 디스크의 변경 사항을 덮어쓰시겠습니까?',
    btnOverwrite: '덮어쓰기',
    errDiskFull: '디스크 공간이 부족합니다',
    errNoAccess: '이 위치에 쓸 권한이 없습니다',
    errFolderGone: '폴더가 더 이상 존재하지 않습니다. 다른 폴더에 문서를 저장하세요',
  },
  fr: {
    extModifiedMsg: 'Le fichier a été modifié par un autre programme.',
    extModifiedDetail: 'Enregistrer quand même et écraser les modifications sur le disque ?',
    btnOverwrite: 'Écraser',
    errDiskFull: "L'espace disque est insuffisant",
    errNoAccess: "Vous n'êtes pas autorisé à écrire à cet emplacement",
    errFolderGone: "Le dossier n'existe plus. Enregistrez le document dans un autre dossier",
  },
  de: {
    extModifiedMsg: 'Die Datei wurde von einem anderen Programm geändert.',
    extModifiedDetail: 'Trotzdem speichern und die Änderungen auf dem Datenträger überschreiben?',
    btnOverwrite: 'Überschreiben',
    errDiskFull: 'Auf dem Datenträger ist nicht genug Platz',
    errNoAccess: 'Sie dürfen an diesen Ort nicht schreiben',
    errFolderGone: 'Der Ordner existiert nicht mehr. Speichern Sie das Dokument in einem anderen',
  },
  es: {
    extModifiedMsg: 'Otro programa ha modificado el archivo.',
    extModifiedDetail: '¿Guardar de todos modos y sobrescribir los cambios del disco?',
    btnOverwrite: 'Sobrescribir',
    errDiskFull: 'No hay suficiente espacio en el disco',
    errNoAccess: 'No tiene permiso para escribir en esta ubicación',
    errFolderGone: 'La carpeta ya no existe. Guarde el documento en otra',
  },
  th: {
    extModifiedMsg: 'ไฟล์ถูกแก้ไขโดยโปรแกรมอื่น',
    extModifiedDetail: 'บันทึกต่อไปและเขียนทับการเปลี่ยนแปลงบนดิสก์หรือไม่',
    btnOverwrite: 'เขียนทับ',
    errDiskFull: 'พื้นที่ดิสก์ไม่เพียงพอ',
    errNoAccess: 'คุณไม่มีสิทธิ์เขียนในตำแหน่งนี้',
    errFolderGone: 'ไม่มีโฟลเดอร์นี้แล้ว โปรดบันทึกเอกสารในโฟลเดอร์อื่น',
  },
  id: {
    extModifiedMsg: 'File telah diubah oleh program lain.',
    extModifiedDetail: 'Tetap simpan dan timpa perubahan di disk?',
    btnOverwrite: 'Timpa',
    errDiskFull: 'Ruang disk tidak cukup',
    errNoAccess: 'Anda tidak diizinkan menulis ke tempat ini',
    errFolderGone: 'Folder sudah tidak ada. Simpan dokumen di folder lain',
  },
  ru: {
    extModifiedMsg: 'Файл был изменён другой программой.',
    extModifiedDetail: 'Всё равно сохранить и перезаписать изменения на диске?',
    btnOverwrite: 'Перезаписать',
    errDiskFull: 'На диске недостаточно места',
    errNoAccess: 'У вас нет права на запись в это место',
    errFolderGone: 'Папка больше не существует. Сохраните документ в другой папке',
  },
  ar: {
    extModifiedMsg: 'عدّل برنامج آخر هذا الملف.',
    extModifiedDetail: 'هل تريد الحفظ على أي حال والكتابة فوق التغييرات الموجودة على القرص؟',
    btnOverwrite: 'الكتابة فوق',
    errDiskFull: 'لا توجد مساحة كافية على القرص',
    errNoAccess: 'لا يُسمح لك بالكتابة في هذا الموقع',
    errFolderGone: 'لم يعد المجلد موجودًا. احفظ المستند في مجلد آخر',
  },
  pt: {
    extModifiedMsg: 'O arquivo foi modificado por outro programa.',
    extModifiedDetail: 'Salvar mesmo assim e sobrescrever as alterações no disco?',
    btnOverwrite: 'Sobrescrever',
    errDiskFull: 'Não há espaço suficiente no disco',
    errNoAccess: 'Você não tem permissão para gravar neste local',
    errFolderGone: 'A pasta não existe mais. Salve o documento em outra',
  },
  it: {
    extModifiedMsg: 'Il file è stato modificato da un altro programma.',
    extModifiedDetail: 'Salvare comunque e sovrascrivere le modifiche sul disco?',
    btnOverwrite: 'Sovrascrivi',
    errDiskFull: 'Lo spazio su disco non è sufficiente',
    errNoAccess: 'Non hai il permesso di scrivere in questa posizione',
    errFolderGone: "La cartella non esiste più. Salva il documento in un'altra",
  },
  pl: {
    extModifiedMsg: 'Plik został zmieniony przez inny program.',
    extModifiedDetail: 'Zapisać mimo to i zastąpić zmiany na dysku?',
    btnOverwrite: 'Zastąp',
    errDiskFull: 'Na dysku jest za mało miejsca',
    errNoAccess: 'Nie masz uprawnień do zapisu w tym miejscu',
    errFolderGone: 'Folder już nie istnieje. Zapisz dokument w innym',
  },
  nl: {
    extModifiedMsg: 'Het bestand is door een ander programma gewijzigd.',
    extModifiedDetail: 'Toch opslaan en de wijzigingen op de schijf overschrijven?',
    btnOverwrite: 'Overschrijven',
    errDiskFull: 'Er is niet genoeg schijfruimte',
    errNoAccess: 'U mag niet naar deze plaats schrijven',
    errFolderGone: 'De map bestaat niet meer. Sla het document in een andere map op',
  },
  ms: {
    extModifiedMsg: 'Fail telah diubah oleh program lain.',
    extModifiedDetail: 'Simpan juga dan tulis ganti perubahan pada cakera?',
    btnOverwrite: 'Tulis Ganti',
    errDiskFull: 'Ruang cakera tidak mencukupi',
    errNoAccess: 'Anda tidak dibenarkan menulis ke tempat ini',
    errFolderGone: 'Folder tidak lagi wujud. Simpan dokumen dalam folder lain',
  },
  he: {
    extModifiedMsg: 'הקובץ שונה על ידי תוכנית אחרת.',
    extModifiedDetail: 'לשמור בכל זאת ולהחליף את השינויים בדיסק?',
    btnOverwrite: 'החלף',
    errDiskFull: 'אין מספיק מקום בדיסק',
    errNoAccess: 'אין לך הרשאה לכתוב במיקום זה',
    errFolderGone: 'התיקייה כבר לא קיימת. יש לשמור את המסמך בתיקייה אחרת',
  },
  hi: {
    extModifiedMsg: 'फ़ाइल को किसी अन्य प्रोग्राम ने बदल दिया है।',
    extModifiedDetail: 'फिर भी सहेजें और डिस्क पर हुए परिवर्तनों को अधिलेखित करें?',
    btnOverwrite: 'अधिलेखित करें',
    errDiskFull: 'डिस्क पर पर्याप्त जगह नहीं है',
    errNoAccess: 'आपको इस स्थान पर लिखने की अनुमति नहीं है',
    errFolderGone: 'फ़ोल्डर अब मौजूद नहीं है। दस्तावेज़ को किसी अन्य फ़ोल्डर में सहेजें',
  },
  'zh-TW': {
    extModifiedMsg: '檔案已被其他程式修改。',
    extModifiedDetail: '仍要儲存並覆寫磁碟上的變更嗎？',
    btnOverwrite: '覆寫',
    errDiskFull: '磁碟空間不足',
    errNoAccess: '沒有寫入此位置的權限',
    errFolderGone: '資料夾已不存在，請將文件儲存到其他資料夾',
  },
}

const translate = createI18n(TEXTS)

export function tFiles(key: FileTextKey): string {
  return translate(getUiLang(), key)
}
