// Warnings: Arabic names of what a workbook file holds and is not brought over.

import { isolate } from '../../../i18n'

export const WARNINGS = {
  someRules: 'بعض قواعد التنسيق الشرطي',
  someCharts: 'بعض المخططات',
  charts: 'المخططات',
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
  tableStyles: 'بعض أنماط الجداول',
  background: 'الخلفية',
  signature: 'التوقيع الرقمي',
} as const

/** Why a chart is left out, or what of it. Its name takes the place of {0}. */
export const CHART_FAULTS = {
  kind: 'المخطط {0} (نوعه لا يُرسم هنا)',
  otherBook: 'المخطط {0} (خلاياه في مصنف آخر)',
  cells: 'المخطط {0} (لا خلايا له)',
  secondAxis: 'محور القيم الثاني في المخطط {0}',
  dashes: 'الخطوط المتقطعة في المخطط {0}',
  axisFormat: 'تنسيق أرقام المحور في المخطط {0}',
  logAxis: 'المقياس اللوغاريتمي في المخطط {0}',
  reversedAxis: 'الترتيب العكسي لقيم المحور في المخطط {0}',
  trendline: 'خط الاتجاه في المخطط {0}',
  equation: 'معادلة خط الاتجاه وR² في المخطط {0}',
  errorBars: 'أشرطة الخطأ في المخطط {0}',
} as const

export type ChartFault = keyof typeof CHART_FAULTS

export const chartWarning = (fault: ChartFault, name: string) =>
  CHART_FAULTS[fault].replace('{0}', isolate(name)) as ChartWarning

type ChartWarning = `${string}المخطط ${string}`

export type Warning = (typeof WARNINGS)[keyof typeof WARNINGS] | ChartWarning

/** Each is given once, in the order in which they are met. */
export type Warn = (warning: Warning) => void
