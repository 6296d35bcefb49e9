// Warnings: Arabic names of what a workbook file holds and is not brought over.

export const WARNINGS = {
  someRules: 'بعض قواعد التنسيق الشرطي',
  someCharts: 'بعض المخططات',
  charts: 'المخططات',
  chartColors: 'ألوان المخططات',
  somePictures: 'بعض الصور',
  embedded: 'بعض الصور والكائنات',
  shapes: 'أشكال',
  pivots: 'جداول PivotTable',
  sparklines: 'خطوط المؤشر',
  slicers: 'أداة تقسيم البيانات',
  timelines: 'الخط الزمني',
  macros: 'وحدات الماكرو',
  controls: 'عناصر التحكم',
  comments: 'التعليقات',
  links: 'الارتباطات',
  otherBooks: 'الارتباطات بمصنفات أخرى',
  ownFunctions: 'دوال وحدات الماكرو والوظائف الإضافية',
  iteration: 'الحساب التكراري: تبقى الخلايا الدائرية على قيمها المحفوظة',
  missingParts: 'أجزاء ناقصة من الملف',
  runs: 'تنسيق أجزاء من النص',
  formulas: 'بعض الصيغ',
  filters: 'بعض معايير التصفية',
  passwords: 'كلمات مرور الحماية',
  protection: 'الحماية',
  validation: 'التحقق من صحة البيانات',
  conditional: 'تنسيق شرطي',
  scenarios: 'السيناريوهات',
  groups: 'مستويات التجميع',
  background: 'الخلفية',
} as const

export type Warning = (typeof WARNINGS)[keyof typeof WARNINGS]

/** Each is given once, in the order in which they are met. */
export type Warn = (warning: Warning) => void
