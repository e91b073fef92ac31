// The words of the editor's dialogs and menus in every language. What other editors say too comes from the shell and `hosts/shared`.

import { createI18n, getUiLang, type StringTables, type TextParams } from '../../../common'

const EN = {
  legacyPptTitle: 'Cannot open legacy .ppt',
  legacyPptBody:
    'This is a PowerPoint 97-2003 (.ppt) binary file. Only .pptx is supported. Open it in PowerPoint/WPS/Keynote and "Save As .pptx", then try again.',
  encryptedPptxTitle: 'Cannot open password-protected file',
  encryptedPptxBody:
    'This file is an encrypted Office document. Password-protected files are not supported yet. Open it in PowerPoint, remove the password (File → Info → Protect Presentation), save, and try again.',
  errOpenElsewhere: '“{name}” is open in another tab. Choose another name',
  menuOpenNewWindow: 'Open in New Window',
  menuExportImages: 'Export as Images…',
  dlgPickExportDir: 'Choose Export Folder',
  btnExport: 'Export',
  dlgInsertVideo: 'Insert Video',
  dlgInsertAudio: 'Insert Audio',
  dlgInsert3d: 'Insert 3D Model',
  filterVideo: 'Video',
  filterAudio: 'Audio',
  filter3d: '3D Models',
  mediaUnsupportedTitle: 'This video may not play inside the app',
  mediaNoAudioBody:
    'The video’s audio codec ({codec}) is not supported by the built-in player, so in-app playback will have no sound. The file is embedded as-is and plays normally in PowerPoint after export.',
  mediaAviBody:
    'The AVI format is not supported by the built-in player, so it cannot be played inside the app. The file is embedded as-is and still plays in PowerPoint after export.',
  errTplNameInvalid: 'Invalid template name',
  chartSimplifyTitle: 'Editing will simplify this chart',
  chartSimplifyBody:
    'This chart comes from an external file. Editing rebuilds it with this app’s model; fine-grained formatting such as number formats, trendlines, error bars and per-point styles will be lost.',
  chartSimplifyOk: 'Edit anyway',
  promptTitle: 'Add title',
  promptText: 'Add text',
}

export type SlidesTextKey = keyof typeof EN

const TEXTS: StringTables<SlidesTextKey> = {
  en: EN,
  zh: {
    legacyPptTitle: '无法打开旧版 .ppt',
    legacyPptBody: '这是 PowerPoint 97-2003（.ppt）二进制文件，仅支持 .pptx。请在 PowerPoint/WPS/Keynote 中打开并另存为 .pptx，然后重试。',
    encryptedPptxTitle: '无法打开受密码保护的文件',
    encryptedPptxBody:
      '此文件是加密的 Office 文档，暂不支持受密码保护的文件。请在 PowerPoint 中打开，移除密码（文件 → 信息 → 保护演示文稿），保存后重试。',
    errOpenElsewhere: '“{name}”已在另一个标签页中打开，请换一个名称',
    menuOpenNewWindow: '在新窗口中打开',
    menuExportImages: '导出为图片…',
    dlgPickExportDir: '选择导出文件夹',
    btnExport: '导出',
    dlgInsertVideo: '插入视频',
    dlgInsertAudio: '插入音频',
    dlgInsert3d: '插入 3D 模型',
    filterVideo: '视频',
    filterAudio: '音频',
    filter3d: '3D 模型',
    mediaUnsupportedTitle: '此视频可能无法在应用内播放',
    mediaNoAudioBody:
      '内置播放器不支持该视频的音频编码（{codec}），因此在应用内播放时没有声音。文件会原样嵌入，导出后可在 PowerPoint 中正常播放。',
    mediaAviBody: '内置播放器不支持 AVI 格式，因此无法在应用内播放。文件会原样嵌入，导出后仍可在 PowerPoint 中播放。',
    errTplNameInvalid: '模板名称无效',
    chartSimplifyTitle: '编辑会简化此图表',
    chartSimplifyBody: '此图表来自外部文件。编辑时会用本应用的模型重建图表，数字格式、趋势线、误差线和单点样式等细节格式将丢失。',
    chartSimplifyOk: '仍要编辑',
    promptTitle: '添加标题',
    promptText: '添加文字',
  },
  ja: {
    legacyPptTitle: '旧形式の .ppt は開けません',
    legacyPptBody:
      'これは PowerPoint 97-2003 (.ppt) のバイナリファイルです。対応しているのは .pptx のみです。PowerPoint/WPS/Keynote で開いて .pptx として保存し、もう一度お試しください。',
    encryptedPptxTitle: 'パスワードで保護されたファイルは開けません',
    encryptedPptxBody:
      'このファイルは暗号化された Office 文書です。パスワード付きのファイルにはまだ対応していません。PowerPoint で開いてパスワードを解除し (ファイル → 情報 → プレゼンテーションの保護)、保存してからもう一度お試しください。',
    errOpenElsewhere: '「{name}」は別のタブで開いています。別の名前を選んでください',
    menuOpenNewWindow: '新しいウインドウで開く',
    menuExportImages: '画像としてエクスポート…',
    dlgPickExportDir: 'エクスポート先フォルダーを選択',
    btnExport: 'エクスポート',
    dlgInsertVideo: 'ビデオを挿入',
    dlgInsertAudio: 'オーディオを挿入',
    dlgInsert3d: '3D モデルを挿入',
    filterVideo: 'ビデオ',
    filterAudio: 'オーディオ',
    filter3d: '3D モデル',
    mediaUnsupportedTitle: 'このビデオはアプリ内で再生できない場合があります',
    mediaNoAudioBody:
      'ビデオの音声コーデック ({codec}) は内蔵プレーヤーが対応していないため、アプリ内では音が出ません。ファイルはそのまま埋め込まれ、書き出した後は PowerPoint で通常どおり再生できます。',
    mediaAviBody:
      '内蔵プレーヤーは AVI 形式に対応していないため、アプリ内では再生できません。ファイルはそのまま埋め込まれ、書き出した後は PowerPoint で再生できます。',
    errTplNameInvalid: 'テンプレート名が無効です',
    chartSimplifyTitle: '編集するとこのグラフは簡略化されます',
    chartSimplifyBody:
      'このグラフは外部ファイルのものです。編集するとこのアプリのモデルで作り直され、表示形式、近似曲線、誤差範囲、個別の点のスタイルなどの細かい書式は失われます。',
    chartSimplifyOk: '編集する',
    promptTitle: 'タイトルを追加',
    promptText: 'テキストを追加',
  },
  ko: {
    legacyPptTitle: '이전 형식의 .ppt를 열 수 없습니다',
    legacyPptBody:
      'PowerPoint 97-2003(.ppt) 바이너리 파일입니다. .pptx만 지원합니다. PowerPoint/WPS/Keynote에서 열어 .pptx로 저장한 다음 다시 시도하세요.',
    encryptedPptxTitle: '암호로 보호된 파일을 열 수 없습니다',
    encryptedPptxBody:
      '암호화된 Office 문서입니다. 암호로 보호된 파일은 아직 지원하지 않습니다. PowerPoint에서 열어 암호를 제거하고(파일 → 정보 → 프레젠테이션 보호) 저장한 다음 다시 시도하세요.',
    errOpenElsewhere: '‘{name}’이(가) 다른 탭에 열려 있습니다. 다른 이름을 선택하세요',
    menuOpenNewWindow: '새 창에서 열기',
    menuExportImages: '이미지로 내보내기…',
    dlgPickExportDir: '내보낼 폴더 선택',
    btnExport: '내보내기',
    dlgInsertVideo: '비디오 삽입',
    dlgInsertAudio: '오디오 삽입',
    dlgInsert3d: '3D 모델 삽입',
    filterVideo: '비디오',
    filterAudio: '오디오',
    filter3d: '3D 모델',
    mediaUnsupportedTitle: '이 비디오는 앱에서 재생되지 않을 수 있습니다',
    mediaNoAudioBody:
      '비디오의 오디오 코덱({codec})을 내장 플레이어가 지원하지 않아 앱에서는 소리가 나지 않습니다. 파일은 그대로 포함되며 내보낸 뒤 PowerPoint에서 정상적으로 재생됩니다.',
    mediaAviBody:
      '내장 플레이어가 AVI 형식을 지원하지 않아 앱에서 재생할 수 없습니다. 파일은 그대로 포함되며 내보낸 뒤 PowerPoint에서 재생됩니다.',
    errTplNameInvalid: '잘못된 템플릿 이름입니다',
    chartSimplifyTitle: '편집하면 이 차트가 단순해집니다',
    chartSimplifyBody:
      '외부 파일에서 온 차트입니다. 편집하면 이 앱의 모델로 다시 만들어지며 숫자 형식, 추세선, 오차 막대, 개별 요소 스타일 같은 세부 서식이 사라집니다.',
    chartSimplifyOk: '그래도 편집',
    promptTitle: '제목 추가',
    promptText: '텍스트 추가',
  },
  fr: {
    legacyPptTitle: 'Impossible d’ouvrir l’ancien format .ppt',
    legacyPptBody:
      'Il s’agit d’un fichier binaire PowerPoint 97-2003 (.ppt). Seul le format .pptx est pris en charge. Ouvrez-le dans PowerPoint/WPS/Keynote, enregistrez-le au format .pptx, puis réessayez.',
    encryptedPptxTitle: 'Impossible d’ouvrir un fichier protégé par mot de passe',
    encryptedPptxBody:
      'Ce fichier est un document Office chiffré. Les fichiers protégés par mot de passe ne sont pas encore pris en charge. Ouvrez-le dans PowerPoint, supprimez le mot de passe (Fichier → Informations → Protéger la présentation), enregistrez, puis réessayez.',
    errOpenElsewhere: '« {name} » est ouvert dans un autre onglet. Choisissez un autre nom',
    menuOpenNewWindow: 'Ouvrir dans une nouvelle fenêtre',
    menuExportImages: 'Exporter en images…',
    dlgPickExportDir: 'Choisir le dossier d’exportation',
    btnExport: 'Exporter',
    dlgInsertVideo: 'Insérer une vidéo',
    dlgInsertAudio: 'Insérer un son',
    dlgInsert3d: 'Insérer un modèle 3D',
    filterVideo: 'Vidéo',
    filterAudio: 'Audio',
    filter3d: 'Modèles 3D',
    mediaUnsupportedTitle: 'Cette vidéo risque de ne pas être lue dans l’application',
    mediaNoAudioBody:
      'Le codec audio de la vidéo ({codec}) n’est pas pris en charge par le lecteur intégré ; la lecture dans l’application sera muette. Le fichier est intégré tel quel et se lit normalement dans PowerPoint après l’exportation.',
    mediaAviBody:
      'Le format AVI n’est pas pris en charge par le lecteur intégré et ne peut pas être lu dans l’application. Le fichier est intégré tel quel et se lit dans PowerPoint après l’exportation.',
    errTplNameInvalid: 'Nom de modèle non valide',
    chartSimplifyTitle: 'La modification va simplifier ce graphique',
    chartSimplifyBody:
      'Ce graphique provient d’un fichier externe. Sa modification le recrée avec le modèle de cette application ; la mise en forme fine (formats de nombre, courbes de tendance, barres d’erreur, styles de points) sera perdue.',
    chartSimplifyOk: 'Modifier quand même',
    promptTitle: 'Ajouter un titre',
    promptText: 'Ajouter du texte',
  },
  de: {
    legacyPptTitle: 'Altes .ppt-Format kann nicht geöffnet werden',
    legacyPptBody:
      'Dies ist eine Binärdatei von PowerPoint 97-2003 (.ppt). Nur .pptx wird unterstützt. Öffnen Sie sie in PowerPoint/WPS/Keynote, speichern Sie sie als .pptx und versuchen Sie es erneut.',
    encryptedPptxTitle: 'Kennwortgeschützte Datei kann nicht geöffnet werden',
    encryptedPptxBody:
      'Diese Datei ist ein verschlüsseltes Office-Dokument. Kennwortgeschützte Dateien werden noch nicht unterstützt. Öffnen Sie sie in PowerPoint, entfernen Sie das Kennwort (Datei → Informationen → Präsentation schützen), speichern Sie und versuchen Sie es erneut.',
    errOpenElsewhere: '„{name}“ ist in einem anderen Tab geöffnet. Wählen Sie einen anderen Namen',
    menuOpenNewWindow: 'In neuem Fenster öffnen',
    menuExportImages: 'Als Bilder exportieren…',
    dlgPickExportDir: 'Exportordner auswählen',
    btnExport: 'Exportieren',
    dlgInsertVideo: 'Video einfügen',
    dlgInsertAudio: 'Audio einfügen',
    dlgInsert3d: '3D-Modell einfügen',
    filterVideo: 'Video',
    filterAudio: 'Audio',
    filter3d: '3D-Modelle',
    mediaUnsupportedTitle: 'Dieses Video lässt sich in der App möglicherweise nicht abspielen',
    mediaNoAudioBody:
      'Der eingebaute Player unterstützt den Audiocodec des Videos ({codec}) nicht, daher bleibt die Wiedergabe in der App stumm. Die Datei wird unverändert eingebettet und nach dem Export in PowerPoint normal abgespielt.',
    mediaAviBody:
      'Der eingebaute Player unterstützt das AVI-Format nicht, daher ist keine Wiedergabe in der App möglich. Die Datei wird unverändert eingebettet und nach dem Export in PowerPoint abgespielt.',
    errTplNameInvalid: 'Ungültiger Vorlagenname',
    chartSimplifyTitle: 'Die Bearbeitung vereinfacht dieses Diagramm',
    chartSimplifyBody:
      'Dieses Diagramm stammt aus einer fremden Datei. Bei der Bearbeitung wird es mit dem Modell dieser App neu aufgebaut; feine Formatierungen wie Zahlenformate, Trendlinien, Fehlerindikatoren und Stile einzelner Punkte gehen verloren.',
    chartSimplifyOk: 'Trotzdem bearbeiten',
    promptTitle: 'Titel hinzufügen',
    promptText: 'Text hinzufügen',
  },
  es: {
    legacyPptTitle: 'No se puede abrir el formato antiguo .ppt',
    legacyPptBody:
      'Es un archivo binario de PowerPoint 97-2003 (.ppt). Solo se admite .pptx. Ábralo en PowerPoint/WPS/Keynote, guárdelo como .pptx e inténtelo de nuevo.',
    encryptedPptxTitle: 'No se puede abrir un archivo protegido con contraseña',
    encryptedPptxBody:
      'Este archivo es un documento de Office cifrado. Todavía no se admiten archivos protegidos con contraseña. Ábralo en PowerPoint, quite la contraseña (Archivo → Información → Proteger presentación), guárdelo e inténtelo de nuevo.',
    errOpenElsewhere: '«{name}» está abierto en otra pestaña. Elija otro nombre',
    menuOpenNewWindow: 'Abrir en una ventana nueva',
    menuExportImages: 'Exportar como imágenes…',
    dlgPickExportDir: 'Elegir carpeta de exportación',
    btnExport: 'Exportar',
    dlgInsertVideo: 'Insertar vídeo',
    dlgInsertAudio: 'Insertar audio',
    dlgInsert3d: 'Insertar modelo 3D',
    filterVideo: 'Vídeo',
    filterAudio: 'Audio',
    filter3d: 'Modelos 3D',
    mediaUnsupportedTitle: 'Es posible que este vídeo no se reproduzca en la aplicación',
    mediaNoAudioBody:
      'El reproductor integrado no admite el códec de audio del vídeo ({codec}), por lo que se reproducirá sin sonido en la aplicación. El archivo se inserta tal cual y se reproduce con normalidad en PowerPoint tras exportarlo.',
    mediaAviBody:
      'El reproductor integrado no admite el formato AVI, por lo que no se puede reproducir en la aplicación. El archivo se inserta tal cual y se reproduce en PowerPoint tras exportarlo.',
    errTplNameInvalid: 'Nombre de plantilla no válido',
    chartSimplifyTitle: 'La edición simplificará este gráfico',
    chartSimplifyBody:
      'Este gráfico procede de un archivo externo. Al editarlo se reconstruye con el modelo de esta aplicación; se perderá el formato detallado, como formatos de número, líneas de tendencia, barras de error y estilos de puntos.',
    chartSimplifyOk: 'Editar de todos modos',
    promptTitle: 'Añadir título',
    promptText: 'Añadir texto',
  },
  th: {
    legacyPptTitle: 'เปิดไฟล์ .ppt รุ่นเก่าไม่ได้',
    legacyPptBody:
      'นี่คือไฟล์ไบนารีของ PowerPoint 97-2003 (.ppt) รองรับเฉพาะ .pptx เท่านั้น โปรดเปิดใน PowerPoint/WPS/Keynote แล้วบันทึกเป็น .pptx จากนั้นลองอีกครั้ง',
    encryptedPptxTitle: 'เปิดไฟล์ที่มีรหัสผ่านป้องกันไม่ได้',
    encryptedPptxBody:
      'ไฟล์นี้เป็นเอกสาร Office ที่เข้ารหัส ยังไม่รองรับไฟล์ที่มีรหัสผ่าน โปรดเปิดใน PowerPoint ลบรหัสผ่าน (ไฟล์ → ข้อมูล → ป้องกันงานนำเสนอ) บันทึก แล้วลองอีกครั้ง',
    errOpenElsewhere: '“{name}” เปิดอยู่ในแท็บอื่น โปรดเลือกชื่ออื่น',
    menuOpenNewWindow: 'เปิดในหน้าต่างใหม่',
    menuExportImages: 'ส่งออกเป็นรูปภาพ…',
    dlgPickExportDir: 'เลือกโฟลเดอร์ส่งออก',
    btnExport: 'ส่งออก',
    dlgInsertVideo: 'แทรกวิดีโอ',
    dlgInsertAudio: 'แทรกเสียง',
    dlgInsert3d: 'แทรกโมเดล 3 มิติ',
    filterVideo: 'วิดีโอ',
    filterAudio: 'เสียง',
    filter3d: 'โมเดล 3 มิติ',
    mediaUnsupportedTitle: 'วิดีโอนี้อาจเล่นในแอปไม่ได้',
    mediaNoAudioBody:
      'เครื่องเล่นในตัวไม่รองรับตัวแปลงสัญญาณเสียงของวิดีโอ ({codec}) จึงไม่มีเสียงเมื่อเล่นในแอป ไฟล์จะถูกฝังตามเดิมและเล่นใน PowerPoint ได้ตามปกติหลังส่งออก',
    mediaAviBody: 'เครื่องเล่นในตัวไม่รองรับรูปแบบ AVI จึงเล่นในแอปไม่ได้ ไฟล์จะถูกฝังตามเดิมและยังเล่นใน PowerPoint ได้หลังส่งออก',
    errTplNameInvalid: 'ชื่อแม่แบบไม่ถูกต้อง',
    chartSimplifyTitle: 'การแก้ไขจะทำให้แผนภูมินี้เรียบง่ายลง',
    chartSimplifyBody:
      'แผนภูมินี้มาจากไฟล์ภายนอก การแก้ไขจะสร้างใหม่ด้วยรูปแบบของแอปนี้ และรูปแบบละเอียด เช่น รูปแบบตัวเลข เส้นแนวโน้ม แถบค่าคลาดเคลื่อน และสไตล์รายจุดจะหายไป',
    chartSimplifyOk: 'แก้ไขต่อไป',
    promptTitle: 'เพิ่มชื่อเรื่อง',
    promptText: 'เพิ่มข้อความ',
  },
  id: {
    legacyPptTitle: 'Tidak dapat membuka .ppt lama',
    legacyPptBody:
      'Ini adalah file biner PowerPoint 97-2003 (.ppt). Hanya .pptx yang didukung. Buka di PowerPoint/WPS/Keynote, simpan sebagai .pptx, lalu coba lagi.',
    encryptedPptxTitle: 'Tidak dapat membuka file yang dilindungi kata sandi',
    encryptedPptxBody:
      'File ini adalah dokumen Office terenkripsi. File yang dilindungi kata sandi belum didukung. Buka di PowerPoint, hapus kata sandinya (File → Info → Proteksi Presentasi), simpan, lalu coba lagi.',
    errOpenElsewhere: '“{name}” terbuka di tab lain. Pilih nama lain',
    menuOpenNewWindow: 'Buka di Jendela Baru',
    menuExportImages: 'Ekspor sebagai Gambar…',
    dlgPickExportDir: 'Pilih Folder Ekspor',
    btnExport: 'Ekspor',
    dlgInsertVideo: 'Sisipkan Video',
    dlgInsertAudio: 'Sisipkan Audio',
    dlgInsert3d: 'Sisipkan Model 3D',
    filterVideo: 'Video',
    filterAudio: 'Audio',
    filter3d: 'Model 3D',
    mediaUnsupportedTitle: 'Video ini mungkin tidak dapat diputar di aplikasi',
    mediaNoAudioBody:
      'Codec audio video ({codec}) tidak didukung pemutar bawaan, sehingga pemutaran di aplikasi tanpa suara. File disematkan apa adanya dan diputar normal di PowerPoint setelah diekspor.',
    mediaAviBody:
      'Format AVI tidak didukung pemutar bawaan, sehingga tidak dapat diputar di aplikasi. File disematkan apa adanya dan tetap dapat diputar di PowerPoint setelah diekspor.',
    errTplNameInvalid: 'Nama templat tidak valid',
    chartSimplifyTitle: 'Pengeditan akan menyederhanakan bagan ini',
    chartSimplifyBody:
      'Bagan ini berasal dari file luar. Pengeditan membuatnya ulang dengan model aplikasi ini; format rinci seperti format angka, garis tren, bilah galat, dan gaya tiap titik akan hilang.',
    chartSimplifyOk: 'Tetap Edit',
    promptTitle: 'Tambah judul',
    promptText: 'Tambah teks',
  },
  ru: {
    legacyPptTitle: 'Не удаётся открыть старый формат .ppt',
    legacyPptBody:
      'Это двоичный файл PowerPoint 97-2003 (.ppt). Поддерживается только .pptx. Откройте его в PowerPoint/WPS/Keynote, сохраните как .pptx и повторите попытку.',
    encryptedPptxTitle: 'Не удаётся открыть файл, защищённый паролем',
    encryptedPptxBody:
      'Это зашифрованный документ Office. Файлы с паролем пока не поддерживаются. Откройте его в PowerPoint, снимите пароль (Файл → Сведения → Защита презентации), сохраните и повторите попытку.',
    errOpenElsewhere: '«{name}» открыт на другой вкладке. Выберите другое имя',
    menuOpenNewWindow: 'Открыть в новом окне',
    menuExportImages: 'Экспорт в изображения…',
    dlgPickExportDir: 'Выберите папку для экспорта',
    btnExport: 'Экспорт',
    dlgInsertVideo: 'Вставка видео',
    dlgInsertAudio: 'Вставка звука',
    dlgInsert3d: 'Вставка 3D-модели',
    filterVideo: 'Видео',
    filterAudio: 'Звук',
    filter3d: '3D-модели',
    mediaUnsupportedTitle: 'Это видео может не воспроизводиться в приложении',
    mediaNoAudioBody:
      'Встроенный проигрыватель не поддерживает аудиокодек видео ({codec}), поэтому в приложении звука не будет. Файл внедряется без изменений и после экспорта нормально воспроизводится в PowerPoint.',
    mediaAviBody:
      'Встроенный проигрыватель не поддерживает формат AVI, поэтому воспроизвести видео в приложении нельзя. Файл внедряется без изменений и после экспорта воспроизводится в PowerPoint.',
    errTplNameInvalid: 'Недопустимое имя шаблона',
    chartSimplifyTitle: 'При изменении диаграмма упростится',
    chartSimplifyBody:
      'Эта диаграмма взята из внешнего файла. При изменении она строится заново по модели этого приложения; тонкое оформление — числовые форматы, линии тренда, планки погрешностей и стили отдельных точек — будет потеряно.',
    chartSimplifyOk: 'Всё равно изменить',
    promptTitle: 'Добавить заголовок',
    promptText: 'Добавить текст',
  },
  ar: {
    legacyPptTitle: 'تعذّر فتح ملف ‎.ppt القديم',
    legacyPptBody:
      'هذا ملف ثنائي من PowerPoint 97-2003 ‏(.ppt). الصيغة المدعومة هي ‎.pptx فقط. افتحه في PowerPoint/WPS/Keynote واحفظه بصيغة ‎.pptx ثم أعد المحاولة.',
    encryptedPptxTitle: 'تعذّر فتح ملف محمي بكلمة مرور',
    encryptedPptxBody:
      'هذا مستند Office مشفّر. الملفات المحمية بكلمة مرور غير مدعومة بعد. افتحه في PowerPoint وأزل كلمة المرور (ملف ← معلومات ← حماية العرض التقديمي) واحفظه ثم أعد المحاولة.',
    errOpenElsewhere: '«{name}» مفتوح في علامة تبويب أخرى. اختر اسمًا آخر',
    menuOpenNewWindow: 'فتح في نافذة جديدة',
    menuExportImages: 'تصدير كصور…',
    dlgPickExportDir: 'اختيار مجلد التصدير',
    btnExport: 'تصدير',
    dlgInsertVideo: 'إدراج فيديو',
    dlgInsertAudio: 'إدراج صوت',
    dlgInsert3d: 'إدراج نموذج ثلاثي الأبعاد',
    filterVideo: 'فيديو',
    filterAudio: 'صوت',
    filter3d: 'نماذج ثلاثية الأبعاد',
    mediaUnsupportedTitle: 'قد لا يعمل هذا الفيديو داخل التطبيق',
    mediaNoAudioBody:
      'ترميز الصوت في الفيديو ({codec}) غير مدعوم في المشغّل المضمّن، لذا سيعمل داخل التطبيق بلا صوت. يُضمَّن الملف كما هو ويعمل عاديًا في PowerPoint بعد التصدير.',
    mediaAviBody:
      'صيغة AVI غير مدعومة في المشغّل المضمّن، لذا لا يمكن تشغيلها داخل التطبيق. يُضمَّن الملف كما هو ويعمل في PowerPoint بعد التصدير.',
    errTplNameInvalid: 'اسم القالب غير صالح',
    chartSimplifyTitle: 'سيؤدي التحرير إلى تبسيط هذا المخطط',
    chartSimplifyBody:
      'هذا المخطط من ملف خارجي. يعيد التحرير بناءه بنموذج هذا التطبيق، وستُفقد التنسيقات الدقيقة مثل تنسيقات الأرقام وخطوط الاتجاه وأشرطة الخطأ وأنماط النقاط.',
    chartSimplifyOk: 'التحرير على أي حال',
    promptTitle: 'إضافة عنوان',
    promptText: 'إضافة نص',
  },
  pt: {
    legacyPptTitle: 'Não é possível abrir o formato antigo .ppt',
    legacyPptBody:
      'Este é um ficheiro binário do PowerPoint 97-2003 (.ppt). Só .pptx é compatível. Abra-o no PowerPoint/WPS/Keynote, guarde-o como .pptx e tente novamente.',
    encryptedPptxTitle: 'Não é possível abrir um ficheiro protegido por palavra-passe',
    encryptedPptxBody:
      'Este ficheiro é um documento do Office encriptado. Os ficheiros protegidos por palavra-passe ainda não são compatíveis. Abra-o no PowerPoint, remova a palavra-passe (Ficheiro → Informações → Proteger Apresentação), guarde e tente novamente.',
    errOpenElsewhere: '«{name}» está aberto noutro separador. Escolha outro nome',
    menuOpenNewWindow: 'Abrir numa nova janela',
    menuExportImages: 'Exportar como imagens…',
    dlgPickExportDir: 'Escolher pasta de exportação',
    btnExport: 'Exportar',
    dlgInsertVideo: 'Inserir vídeo',
    dlgInsertAudio: 'Inserir áudio',
    dlgInsert3d: 'Inserir modelo 3D',
    filterVideo: 'Vídeo',
    filterAudio: 'Áudio',
    filter3d: 'Modelos 3D',
    mediaUnsupportedTitle: 'Este vídeo pode não ser reproduzido no programa',
    mediaNoAudioBody:
      'O leitor integrado não é compatível com o codec de áudio do vídeo ({codec}); por isso, a reprodução no programa não terá som. O ficheiro é incorporado sem alterações e funciona normalmente no PowerPoint após a exportação.',
    mediaAviBody:
      'O leitor integrado não é compatível com o formato AVI; por isso, não pode ser reproduzido no programa. O ficheiro é incorporado sem alterações e funciona no PowerPoint após a exportação.',
    errTplNameInvalid: 'Nome de modelo inválido',
    chartSimplifyTitle: 'A edição simplificará este gráfico',
    chartSimplifyBody:
      'Este gráfico vem de um ficheiro externo. Ao editá-lo, é reconstruído com o modelo deste programa; a formatação detalhada, como formatos de número, linhas de tendência, barras de erro e estilos de pontos, perde-se.',
    chartSimplifyOk: 'Editar mesmo assim',
    promptTitle: 'Adicionar título',
    promptText: 'Adicionar texto',
  },
  it: {
    legacyPptTitle: 'Impossibile aprire il vecchio formato .ppt',
    legacyPptBody:
      'Questo è un file binario di PowerPoint 97-2003 (.ppt). È supportato solo .pptx. Aprilo in PowerPoint/WPS/Keynote, salvalo come .pptx e riprova.',
    encryptedPptxTitle: 'Impossibile aprire un file protetto da password',
    encryptedPptxBody:
      'Questo file è un documento Office crittografato. I file protetti da password non sono ancora supportati. Aprilo in PowerPoint, rimuovi la password (File → Informazioni → Proteggi presentazione), salva e riprova.',
    errOpenElsewhere: '“{name}” è aperto in un’altra scheda. Scegli un altro nome',
    menuOpenNewWindow: 'Apri in una nuova finestra',
    menuExportImages: 'Esporta come immagini…',
    dlgPickExportDir: 'Scegli la cartella di esportazione',
    btnExport: 'Esporta',
    dlgInsertVideo: 'Inserisci video',
    dlgInsertAudio: 'Inserisci audio',
    dlgInsert3d: 'Inserisci modello 3D',
    filterVideo: 'Video',
    filterAudio: 'Audio',
    filter3d: 'Modelli 3D',
    mediaUnsupportedTitle: 'Questo video potrebbe non essere riprodotto nell’app',
    mediaNoAudioBody:
      'Il lettore integrato non supporta il codec audio del video ({codec}), quindi nell’app la riproduzione sarà senza suono. Il file viene incorporato così com’è e si riproduce normalmente in PowerPoint dopo l’esportazione.',
    mediaAviBody:
      'Il lettore integrato non supporta il formato AVI, quindi il video non può essere riprodotto nell’app. Il file viene incorporato così com’è e si riproduce in PowerPoint dopo l’esportazione.',
    errTplNameInvalid: 'Nome del modello non valido',
    chartSimplifyTitle: 'La modifica semplificherà questo grafico',
    chartSimplifyBody:
      'Questo grafico proviene da un file esterno. La modifica lo ricostruisce con il modello di questa app; la formattazione dettagliata, come formati numerici, linee di tendenza, barre di errore e stili dei punti, andrà persa.',
    chartSimplifyOk: 'Modifica comunque',
    promptTitle: 'Aggiungi titolo',
    promptText: 'Aggiungi testo',
  },
  pl: {
    legacyPptTitle: 'Nie można otworzyć starego formatu .ppt',
    legacyPptBody:
      'To plik binarny programu PowerPoint 97-2003 (.ppt). Obsługiwany jest tylko format .pptx. Otwórz go w programie PowerPoint/WPS/Keynote, zapisz jako .pptx i spróbuj ponownie.',
    encryptedPptxTitle: 'Nie można otworzyć pliku chronionego hasłem',
    encryptedPptxBody:
      'Ten plik jest zaszyfrowanym dokumentem pakietu Office. Pliki chronione hasłem nie są jeszcze obsługiwane. Otwórz go w programie PowerPoint, usuń hasło (Plik → Informacje → Chroń prezentację), zapisz i spróbuj ponownie.',
    errOpenElsewhere: '„{name}” jest otwarty na innej karcie. Wybierz inną nazwę',
    menuOpenNewWindow: 'Otwórz w nowym oknie',
    menuExportImages: 'Eksportuj jako obrazy…',
    dlgPickExportDir: 'Wybierz folder eksportu',
    btnExport: 'Eksportuj',
    dlgInsertVideo: 'Wstaw wideo',
    dlgInsertAudio: 'Wstaw dźwięk',
    dlgInsert3d: 'Wstaw model 3D',
    filterVideo: 'Wideo',
    filterAudio: 'Dźwięk',
    filter3d: 'Modele 3D',
    mediaUnsupportedTitle: 'Tego wideo może nie dać się odtworzyć w aplikacji',
    mediaNoAudioBody:
      'Wbudowany odtwarzacz nie obsługuje kodeka dźwięku tego wideo ({codec}), więc w aplikacji nie będzie dźwięku. Plik jest osadzany bez zmian i po eksporcie działa normalnie w programie PowerPoint.',
    mediaAviBody:
      'Wbudowany odtwarzacz nie obsługuje formatu AVI, więc nie można odtworzyć go w aplikacji. Plik jest osadzany bez zmian i po eksporcie działa w programie PowerPoint.',
    errTplNameInvalid: 'Nieprawidłowa nazwa szablonu',
    chartSimplifyTitle: 'Edycja uprości ten wykres',
    chartSimplifyBody:
      'Ten wykres pochodzi z zewnętrznego pliku. Edycja odbuduje go według modelu tej aplikacji; szczegółowe formatowanie, takie jak formaty liczb, linie trendu, słupki błędów i style punktów, zostanie utracone.',
    chartSimplifyOk: 'Edytuj mimo to',
    promptTitle: 'Dodaj tytuł',
    promptText: 'Dodaj tekst',
  },
  nl: {
    legacyPptTitle: 'Kan oud .ppt-bestand niet openen',
    legacyPptBody:
      'Dit is een binair bestand van PowerPoint 97-2003 (.ppt). Alleen .pptx wordt ondersteund. Open het in PowerPoint/WPS/Keynote, sla het op als .pptx en probeer het opnieuw.',
    encryptedPptxTitle: 'Kan bestand met wachtwoord niet openen',
    encryptedPptxBody:
      'Dit bestand is een versleuteld Office-document. Bestanden met een wachtwoord worden nog niet ondersteund. Open het in PowerPoint, verwijder het wachtwoord (Bestand → Info → Presentatie beveiligen), sla het op en probeer het opnieuw.',
    errOpenElsewhere: '‘{name}’ is geopend in een ander tabblad. Kies een andere naam',
    menuOpenNewWindow: 'Openen in nieuw venster',
    menuExportImages: 'Exporteren als afbeeldingen…',
    dlgPickExportDir: 'Exportmap kiezen',
    btnExport: 'Exporteren',
    dlgInsertVideo: 'Video invoegen',
    dlgInsertAudio: 'Audio invoegen',
    dlgInsert3d: '3D-model invoegen',
    filterVideo: 'Video',
    filterAudio: 'Audio',
    filter3d: '3D-modellen',
    mediaUnsupportedTitle: 'Deze video kan mogelijk niet in de app worden afgespeeld',
    mediaNoAudioBody:
      'De ingebouwde speler ondersteunt de audiocodec van de video ({codec}) niet, dus in de app is er geen geluid. Het bestand wordt ongewijzigd ingesloten en speelt na het exporteren normaal af in PowerPoint.',
    mediaAviBody:
      'De ingebouwde speler ondersteunt het AVI-formaat niet, dus afspelen in de app kan niet. Het bestand wordt ongewijzigd ingesloten en speelt na het exporteren af in PowerPoint.',
    errTplNameInvalid: 'Ongeldige sjabloonnaam',
    chartSimplifyTitle: 'Bewerken vereenvoudigt deze grafiek',
    chartSimplifyBody:
      'Deze grafiek komt uit een extern bestand. Bij het bewerken wordt hij opnieuw opgebouwd met het model van deze app; fijne opmaak zoals getalnotaties, trendlijnen, foutbalken en stijlen van punten gaat verloren.',
    chartSimplifyOk: 'Toch bewerken',
    promptTitle: 'Titel toevoegen',
    promptText: 'Tekst toevoegen',
  },
  ms: {
    legacyPptTitle: 'Tidak dapat membuka .ppt lama',
    legacyPptBody:
      'Ini ialah fail binari PowerPoint 97-2003 (.ppt). Hanya .pptx disokong. Buka dalam PowerPoint/WPS/Keynote, simpan sebagai .pptx, kemudian cuba lagi.',
    encryptedPptxTitle: 'Tidak dapat membuka fail yang dilindungi kata laluan',
    encryptedPptxBody:
      'Fail ini ialah dokumen Office yang disulitkan. Fail yang dilindungi kata laluan belum disokong. Buka dalam PowerPoint, buang kata laluan (Fail → Maklumat → Lindungi Persembahan), simpan, kemudian cuba lagi.',
    errOpenElsewhere: '“{name}” dibuka dalam tab lain. Pilih nama lain',
    menuOpenNewWindow: 'Buka dalam Tetingkap Baharu',
    menuExportImages: 'Eksport sebagai Imej…',
    dlgPickExportDir: 'Pilih Folder Eksport',
    btnExport: 'Eksport',
    dlgInsertVideo: 'Sisipkan Video',
    dlgInsertAudio: 'Sisipkan Audio',
    dlgInsert3d: 'Sisipkan Model 3D',
    filterVideo: 'Video',
    filterAudio: 'Audio',
    filter3d: 'Model 3D',
    mediaUnsupportedTitle: 'Video ini mungkin tidak dapat dimainkan dalam aplikasi',
    mediaNoAudioBody:
      'Codec audio video ({codec}) tidak disokong oleh pemain terbina dalam, jadi main balik dalam aplikasi tiada bunyi. Fail dibenamkan seadanya dan dimainkan seperti biasa dalam PowerPoint selepas dieksport.',
    mediaAviBody:
      'Format AVI tidak disokong oleh pemain terbina dalam, jadi ia tidak dapat dimainkan dalam aplikasi. Fail dibenamkan seadanya dan masih dimainkan dalam PowerPoint selepas dieksport.',
    errTplNameInvalid: 'Nama templat tidak sah',
    chartSimplifyTitle: 'Penyuntingan akan meringkaskan carta ini',
    chartSimplifyBody:
      'Carta ini datang daripada fail luar. Penyuntingan membinanya semula dengan model aplikasi ini; pemformatan terperinci seperti format nombor, garis trend, bar ralat dan gaya setiap titik akan hilang.',
    chartSimplifyOk: 'Sunting juga',
    promptTitle: 'Tambah tajuk',
    promptText: 'Tambah teks',
  },
  he: {
    legacyPptTitle: 'אי אפשר לפתוח קובץ ‎.ppt ישן',
    legacyPptBody:
      'זהו קובץ בינארי של PowerPoint 97-2003 ‏(.ppt). רק ‎.pptx נתמך. פתחו אותו ב-PowerPoint/WPS/Keynote, שמרו אותו כ-‎.pptx ונסו שוב.',
    encryptedPptxTitle: 'אי אפשר לפתוח קובץ שמוגן בסיסמה',
    encryptedPptxBody:
      'זהו מסמך Office מוצפן. קבצים המוגנים בסיסמה עדיין אינם נתמכים. פתחו אותו ב-PowerPoint, הסירו את הסיסמה (קובץ ← מידע ← הגנה על מצגת), שמרו ונסו שוב.',
    errOpenElsewhere: '״{name}״ פתוח בכרטיסייה אחרת. בחרו שם אחר',
    menuOpenNewWindow: 'פתיחה בחלון חדש',
    menuExportImages: 'ייצוא כתמונות…',
    dlgPickExportDir: 'בחירת תיקיית ייצוא',
    btnExport: 'ייצוא',
    dlgInsertVideo: 'הוספת וידאו',
    dlgInsertAudio: 'הוספת שמע',
    dlgInsert3d: 'הוספת מודל תלת-ממדי',
    filterVideo: 'וידאו',
    filterAudio: 'שמע',
    filter3d: 'מודלים תלת-ממדיים',
    mediaUnsupportedTitle: 'ייתכן שהסרטון לא יתנגן בתוך היישום',
    mediaNoAudioBody:
      'הנגן המובנה אינו תומך בקידוד השמע של הסרטון ({codec}), ולכן הוא יתנגן ביישום בלי קול. הקובץ מוטמע כמות שהוא ומתנגן כרגיל ב-PowerPoint לאחר הייצוא.',
    mediaAviBody: 'הנגן המובנה אינו תומך בתבנית AVI, ולכן אי אפשר לנגן אותה ביישום. הקובץ מוטמע כמות שהוא ומתנגן ב-PowerPoint לאחר הייצוא.',
    errTplNameInvalid: 'שם התבנית אינו תקין',
    chartSimplifyTitle: 'העריכה תפשט את התרשים',
    chartSimplifyBody:
      'התרשים הגיע מקובץ חיצוני. העריכה בונה אותו מחדש במודל של היישום הזה, ועיצוב מפורט כמו תבניות מספרים, קווי מגמה, קווי שגיאה וסגנונות של נקודות יאבד.',
    chartSimplifyOk: 'עריכה בכל זאת',
    promptTitle: 'הוספת כותרת',
    promptText: 'הוספת טקסט',
  },
  hi: {
    legacyPptTitle: 'पुरानी .ppt फ़ाइल नहीं खुल सकती',
    legacyPptBody:
      'यह PowerPoint 97-2003 (.ppt) की बाइनरी फ़ाइल है। केवल .pptx समर्थित है। इसे PowerPoint/WPS/Keynote में खोलकर .pptx के रूप में सहेजें और फिर कोशिश करें।',
    encryptedPptxTitle: 'पासवर्ड से सुरक्षित फ़ाइल नहीं खुल सकती',
    encryptedPptxBody:
      'यह एन्क्रिप्टेड Office दस्तावेज़ है। पासवर्ड से सुरक्षित फ़ाइलें अभी समर्थित नहीं हैं। इसे PowerPoint में खोलें, पासवर्ड हटाएँ (फ़ाइल → जानकारी → प्रस्तुति सुरक्षित करें), सहेजें और फिर कोशिश करें।',
    errOpenElsewhere: '“{name}” किसी दूसरे टैब में खुली है। दूसरा नाम चुनें',
    menuOpenNewWindow: 'नई विंडो में खोलें',
    menuExportImages: 'चित्रों के रूप में निर्यात करें…',
    dlgPickExportDir: 'निर्यात फ़ोल्डर चुनें',
    btnExport: 'निर्यात करें',
    dlgInsertVideo: 'वीडियो डालें',
    dlgInsertAudio: 'ऑडियो डालें',
    dlgInsert3d: '3D मॉडल डालें',
    filterVideo: 'वीडियो',
    filterAudio: 'ऑडियो',
    filter3d: '3D मॉडल',
    mediaUnsupportedTitle: 'हो सकता है यह वीडियो ऐप में न चले',
    mediaNoAudioBody:
      'अंतर्निहित प्लेयर वीडियो के ऑडियो कोडेक ({codec}) का समर्थन नहीं करता, इसलिए ऐप में आवाज़ नहीं आएगी। फ़ाइल ज्यों की त्यों जोड़ी जाती है और निर्यात के बाद PowerPoint में सामान्य रूप से चलती है।',
    mediaAviBody:
      'अंतर्निहित प्लेयर AVI प्रारूप का समर्थन नहीं करता, इसलिए यह ऐप में नहीं चल सकता। फ़ाइल ज्यों की त्यों जोड़ी जाती है और निर्यात के बाद PowerPoint में चलती है।',
    errTplNameInvalid: 'टेम्पलेट का नाम अमान्य है',
    chartSimplifyTitle: 'संपादन से यह चार्ट सरल हो जाएगा',
    chartSimplifyBody:
      'यह चार्ट किसी बाहरी फ़ाइल से है। संपादन इसे इस ऐप के मॉडल से फिर बनाता है; संख्या प्रारूप, ट्रेंडलाइन, त्रुटि पट्टियाँ और अलग-अलग बिंदुओं की शैली जैसी बारीक फ़ॉर्मैटिंग खो जाएगी।',
    chartSimplifyOk: 'फिर भी संपादित करें',
    promptTitle: 'शीर्षक जोड़ें',
    promptText: 'टेक्स्ट जोड़ें',
  },
  'zh-TW': {
    legacyPptTitle: '無法開啟舊版 .ppt',
    legacyPptBody:
      '這是 PowerPoint 97-2003（.ppt）二進位檔案，僅支援 .pptx。請在 PowerPoint/WPS/Keynote 中開啟並另存為 .pptx，然後再試一次。',
    encryptedPptxTitle: '無法開啟受密碼保護的檔案',
    encryptedPptxBody:
      '此檔案是加密的 Office 文件，尚不支援受密碼保護的檔案。請在 PowerPoint 中開啟，移除密碼（檔案 → 資訊 → 保護簡報），儲存後再試一次。',
    errOpenElsewhere: '「{name}」已在另一個分頁中開啟，請換一個名稱',
    menuOpenNewWindow: '在新視窗中開啟',
    menuExportImages: '匯出為圖片…',
    dlgPickExportDir: '選擇匯出資料夾',
    btnExport: '匯出',
    dlgInsertVideo: '插入影片',
    dlgInsertAudio: '插入音訊',
    dlgInsert3d: '插入 3D 模型',
    filterVideo: '影片',
    filterAudio: '音訊',
    filter3d: '3D 模型',
    mediaUnsupportedTitle: '此影片可能無法在應用程式內播放',
    mediaNoAudioBody:
      '內建播放器不支援該影片的音訊編碼（{codec}），因此在應用程式內播放時沒有聲音。檔案會原樣嵌入，匯出後可在 PowerPoint 中正常播放。',
    mediaAviBody: '內建播放器不支援 AVI 格式，因此無法在應用程式內播放。檔案會原樣嵌入，匯出後仍可在 PowerPoint 中播放。',
    errTplNameInvalid: '範本名稱無效',
    chartSimplifyTitle: '編輯會簡化此圖表',
    chartSimplifyBody:
      '此圖表來自外部檔案。編輯時會以本應用程式的模型重建圖表，數字格式、趨勢線、誤差線和個別資料點樣式等細部格式將會遺失。',
    chartSimplifyOk: '仍要編輯',
    promptTitle: '新增標題',
    promptText: '新增文字',
  },
}

const translate = createI18n(TEXTS)

export function tSlides(key: SlidesTextKey, params?: TextParams): string {
  return translate(getUiLang(), key, params)
}

/** What the program's own layouts say in the places of title and text. */
export function layoutPrompts(): { title: string; text: string } {
  return { title: tSlides('promptTitle'), text: tSlides('promptText') }
}
