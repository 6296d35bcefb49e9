// The basic templates: blank, letter, report and résumé. Their English is the interface table's.
import { tr } from '../../i18n'
import type { NodeJson } from '../schema/json'
import {
  ask,
  center,
  doc,
  list,
  pageBreak,
  START,
  tableOfContents,
  textBlock,
  type WordTemplate,
} from './blocks'

/**
 * Describes each basic template as data: a title, a description, categories and the document to
 * begin with. The small helpers here take Arabic text, have it translated and hand it to the
 * shared block builders, so the content is built once, in the language of the interface, when the
 * module is loaded. Titles and descriptions do not pass through them and stay Arabic in this list.
 * What is wrapped in ask becomes a prompt to write over, while greetings and section headings
 * outside it are ordinary text.
 */
const start = { textAlign: START }
/**
 * Unlike the paragraph helper of the shared blocks, this one sets no alignment unless it is given.
 */
const p = (text = '', attrs?: NodeJson['attrs']) => textBlock('paragraph', tr(text), attrs)
/**
 * The attributes join the level, so a centred title has level 1 and textAlign center.
 */
const heading = (level: number, text: string, attrs?: NodeJson['attrs']) =>
  textBlock('heading', tr(text), { level, ...attrs })
/**
 * Passing p itself to map would hand it the index as attributes.
 */
const bullets = (...items: string[]) =>
  list(
    'bulletList',
    items.map(item => p(item)),
  )

/**
 * Left untranslated here because p translates it where it is used.
 */
const CONTACT = 'العنوان · رقم الهاتف · البريد الإلكتروني'

/**
 * Null content stands for the blank document, and its empty categories place it in none.
 */
export const TEMPLATES: readonly WordTemplate[] = [
  { id: 'blank', title: 'مستند فارغ', description: 'ابدأ من صفحة بيضاء', categories: [], content: null },
  {
    id: 'letter',
    title: 'رسالة رسمية',
    description: 'رسالة بترويسة وتوقيع',
    categories: ['letters', 'business'],
    content: doc(
      ask(p('اسم المرسل', start), p(CONTACT, start)),
      p(),
      ask(p('التاريخ: اليوم والشهر والسنة', start)),
      p(),
      p('السيد/السيدة المحترم/ة،'),
      p('تحية طيبة وبعد،'),
      ask(p('اكتب هنا موضوع رسالتك وما تطلبه بوضوح واختصار.')),
      p(),
      p('وتفضلوا بقبول فائق الاحترام،'),
      ask(p('الاسم والتوقيع')),
    ),
  },
  {
    id: 'report',
    title: 'تقرير',
    description: 'عنوان وجدول محتويات وأقسام',
    categories: ['business', 'education'],
    content: doc(
      ask(heading(1, 'عنوان التقرير', center), p('اسم الكاتب — التاريخ', center)),
      tableOfContents,
      pageBreak,
      heading(2, 'مقدمة'),
      ask(p('اشرح موضوع التقرير والغرض منه.')),
      heading(2, 'النتائج'),
      p('اعرض أهم ما توصلت إليه:'),
      ask(bullets('النتيجة الأولى', 'النتيجة الثانية', 'النتيجة الثالثة')),
      heading(2, 'الخلاصة'),
      ask(p('لخّص النتائج واذكر ما توصي به.')),
    ),
  },
  {
    id: 'cv',
    title: 'سيرة ذاتية',
    description: 'قالب بسيط ومرتب',
    categories: ['resumes'],
    content: doc(
      ask(heading(1, 'اسمك الكامل', center), p(CONTACT, center)),
      heading(2, 'نبذة شخصية'),
      ask(p('عرّف بنفسك وبما تتقنه في سطرين أو ثلاثة.')),
      heading(2, 'الخبرة العملية'),
      ask(
        heading(3, 'المسمى الوظيفي — اسم الشركة'),
        p('من سنة البدء إلى سنة الانتهاء'),
        bullets('أهم مسؤولياتك في هذا العمل', 'إنجاز تفخر به، بالأرقام إن أمكن'),
      ),
      heading(2, 'المؤهلات العلمية'),
      ask(p('الشهادة — الجامعة — سنة التخرج')),
      heading(2, 'المهارات'),
      ask(bullets('مهارة في مجال عملك', 'برامج وأدوات تجيدها', 'اللغات التي تعرفها')),
    ),
  },
]
