// What a Word file may hold and a document here cannot, by the Arabic names of the note on opening.

export const LIMITS = {
  bandPictures: 'صور الرأس والتذييل',
  bandChanges: 'تعقب التغييرات في الرأس والتذييل',
  bandLines: 'تعدد الأسطر في الرأس والتذييل',
  otherPaper: 'المقاطع ذات الورق المختلف',
  hiddenText: 'النص المخفي',
  nowShown: 'إخفاء النص (صار النص المخفي ظاهرًا)',
  labelWords: 'الكلمات في ترقيم القوائم',
  numberForms: 'بعض أشكال أرقام القوائم',
  noteMarks: 'العلامات الخاصة للحواشي',
  notePictures: 'صور الحواشي',
  noteDeletions: 'الكلمات المحذوفة في الحواشي',
  noteChanges: 'تعقب التغييرات في الحواشي',
  noteLinks: 'روابط الحواشي إلى الملفات',
  otherLooks: 'تعقب تنسيق القوائم والجداول والصفحات',
  pictureKinds: 'الصور من أنواع مثل WMF وEMF',
  linkedPictures: 'الصور التي ليست في الملف نفسه',
  bandShapes: 'أشكال الرأس والتذييل',
  boxPlaces: 'حجم مربعات النص وموضعها',
  controls: 'عناصر التحكم',
  rubyText: 'كلمات النطق فوق النص',
  workedOut: 'أرقام ومعادلات تحسبها حقول Word',
  otherFiles: 'النصوص المضمّنة من ملفات أخرى',
  borderLines: 'بعض خطوط الحدود',
}

export type Limit = keyof typeof LIMITS

/** Shapes, charts and boxes that only the file shows. */
export const shapesNamed = (count: number): string => `أشكال أو مخططات أو مربعات نص (${count})`
