// The templates that a new presentation can start from. Their words become the user's, so they are written here in
// both languages and do not go through the interface table.

import { english } from '../../i18n'
import type { DeckData } from '../model'
import { BLANK_DECK, shape, slide } from './builders'

/**
 * An entry pairs what a tile shows with a function that builds the deck, so listing the templates
 * builds no slides. Slides come into being when `make` runs.
 */
export interface DeckTemplate {
  /**
   * Also the key under which `deckOf` keeps its deck, so it must differ from that of every other
   * template, 'blank' included. Two templates with one id would share the first one's deck.
   */
  id: string
  title: string
  description: string
  /**
   * Ids from `POINT_CATEGORIES`. The type is a plain string, so a misspelt id compiles and simply
   * matches no category.
   */
  categories: readonly string[]
  /** A new deck each time, with ids of its own. */
  make: () => DeckData
}

/**
 * The Arabic comes first. Both are plain strings, so the compiler does not notice when they are
 * swapped. Calls inside a `make` function choose when the deck is built; those in
 * `POINT_TEMPLATES` choose once, when the module loads.
 */
const say = (arabic: string, inEnglish: string) => (english ? inEnglish : arabic)
/** In reading order: the layout's first box is the left one. */
const twoColumns = ([title, first, second]: (string | string[])[], extras?: Parameters<typeof slide>[2]) =>
  slide('twoContent', english ? [title, first, second] : [title, second, first], extras)
/**
 * Gives a whole extras object for `slide`: `by('fade', 0.6)` is `{ transition: { kind: 'fade',
 * dur: 0.6 } }`. A slide that also needs `more` has to spread it, as the market slide in `pitch`
 * does.
 */
const by = (kind: string, dur: number) => ({ transition: { kind, dur } })

/**
 * Templates name these ids in `categories`, so an id changed here must change there too:
 * 'business' stands in three of them. Just one entry has `en`, so code that reads it must expect
 * undefined for the rest.
 */
export const POINT_CATEGORIES = [
  { id: 'business', label: 'أعمال' },
  { id: 'pitch', label: 'عروض ومشاريع' },
  { id: 'education', label: 'تعليم', en: 'Education' },
  { id: 'personal', label: 'شخصي' },
]

/**
 * Not part of `POINT_TEMPLATES`, so a list of that array alone lacks it; `startPointTiles` puts it
 * in front. Its deck passes no texts, so the boxes of the title slide stay as the layout gives
 * them.
 */
export const BLANK_TEMPLATE: DeckTemplate = {
  id: 'blank',
  title: 'عرض تقديمي فارغ',
  description: 'ابدأ من شريحة عنوان',
  categories: [],
  make: BLANK_DECK,
}

/**
 * The texts of a slide match the layout's boxes by position: the title first, then the body, where
 * an array gives one bullet for each entry. It is a function and not a constant so that `slide`
 * hands out new element ids on each call.
 */
const tour = (): DeckData => ({
  theme: 'veltri',
  slides: [
    slide('title', [
      say('مرحبًا بك في Slidmere', 'Welcome to Slidmere'),
      say('اضغط F5 لبدء العرض', 'Press F5 to start the show'),
    ]),
    slide('titleContent', [
      say('اكتب على الشريحة نفسها', 'Write on the slide itself'),
      [
        say('انقر هذا النص نقرًا مزدوجًا ثم اكتب', 'Double-click this text, then type'),
        say(
          'اسحب أي مربع لتحريكه، ومقابضه لتغيير حجمه',
          'Drag a box to move it, and its handles to resize it',
        ),
        say('غيّر الخط واللون من «الصفحة الرئيسية»', 'Change the font and color on the Home tab'),
      ],
    ]),
    slide('titleContent', [
      say('ابنِ عرضك', 'Build your talk'),
      [
        say('اضغط Ctrl+M لشريحة جديدة', 'Press Ctrl+M for a new slide'),
        say('أضف الصور والجداول والمخططات من «إدراج»', 'Add pictures, tables and charts on the Insert tab'),
        say('اختر سمة لكل الشرائح من «تصميم»', 'Pick one theme for all slides on the Design tab'),
      ],
    ]),
    twoColumns(
      [
        say('فكرتان جنبًا إلى جنب', 'Two ideas side by side'),
        [say('لكل عمود نصّه وتنسيقه', 'Each column has its own text and look')],
        [say('بدّل التخطيط ويبقى ما كتبته', 'Change the layout, and your words stay')],
      ],
      by('fade', 0.6),
    ),
    slide(
      'section',
      [
        say('عملك محفوظ دائمًا', 'Your work is always saved'),
        say(
          'يُحفظ العرض تلقائيًا، و«حفظ باسم» يصدّره إلى ملف',
          'It saves by itself; Save As exports it to a file',
        ),
      ],
      by('push', 0.6),
    ),
  ],
})

/**
 * The three circles of the market slide stand on one line: 220 + 300, 270 + 250 and 320 + 200 all
 * give a lower edge of 520. A circle that gets another size needs another y as well. The gaps
 * between them are 70 wide, from 420 to 490 and from 740 to 810.
 */
const pitch = (): DeckData => ({
  theme: 'night',
  slides: [
    slide('title', [
      say('اسم المشروع', 'Project name'),
      say('فكرتك في جملة واحدة', 'Your idea in one sentence'),
    ]),
    slide(
      'titleContent',
      [
        say('المشكلة', 'The problem'),
        [
          say('من يعاني منها؟', 'Who has it?'),
          say('كم تكلّفهم اليوم؟', 'What does it cost them today?'),
          say('لماذا لا تكفي الحلول الحالية؟', 'Why do present solutions fall short?'),
        ],
      ],
      by('fade', 0.5),
    ),
    slide(
      'titleContent',
      [
        say('الحل', 'The solution'),
        [
          say('ما الذي نقدّمه', 'What we offer'),
          say('كيف يعمل', 'How it works'),
          say('ما الذي يميّزه', 'What sets it apart'),
        ],
      ],
      by('fade', 0.5),
    ),
    slide('titleOnly', [say('حجم السوق', 'The market')], {
      ...by('push', 0.5),
      more: [
        shape('ellipse', [120, 220, 300, 300], '#5fb3f9', say('السوق كله', 'Total market'), 22),
        shape('ellipse', [490, 270, 250, 250], '#f4b740', say('السوق المتاح', 'Within reach'), 22),
        shape('ellipse', [810, 320, 200, 200], '#e8590c', say('حصتنا', 'Our share')),
      ],
    }),
    twoColumns([
      say('نموذج العمل', 'The business model'),
      [say('مصادر الدخل', 'Sources of income'), say('التسعير', 'Pricing')],
      [say('أهم التكاليف', 'Main costs'), say('نقطة التعادل', 'Break-even point')],
    ]),
    slide('titleContent', [
      say('الفريق', 'The team'),
      [
        say('الاسم: الإدارة', 'Name: management'),
        say('الاسم: المنتج', 'Name: product'),
        say('الاسم: التسويق', 'Name: marketing'),
      ],
    ]),
    slide('section', [
      say('شكرًا لكم', 'Thank you'),
      say('ما نطلبه، وكيف تتواصلون معنا', 'What we ask for, and how to reach us'),
    ]),
  ],
})

/**
 * The arrows follow the reading direction. In English they start at 80, 360, 640 and 920, so the
 * last ends at 1180. In Arabic they start at 940, 660, 380 and 100, with the first one's right
 * edge at 1200. That mirrors the English row around x = 640. Steps of 280 and a width of 260 leave
 * gaps of 20, so a change to one formula needs its match in the other.
 */
function projectPlan(): DeckData {
  const phases = [
    say('التخطيط', 'Plan'),
    say('التصميم', 'Design'),
    say('التنفيذ', 'Build'),
    say('الإطلاق', 'Launch'),
  ]
  // Matched with `phases` by index. A phase added there needs a fill here, or its arrow gets
  // undefined as its fill.
  const fills = ['#0f6e6e', '#1b8a8a', '#3aa3a3', '#b5483b']
  return {
    theme: 'slate',
    slides: [
      slide('title', [
        say('خطة المشروع', 'Project plan'),
        say('الفريق وتاريخ البدء', 'Team and starting date'),
      ]),
      slide('titleContent', [
        say('الأهداف', 'Goals'),
        [
          say('ما الذي نريد تحقيقه', 'What we want to achieve'),
          say('كيف نقيس النجاح', 'How we measure success'),
        ],
      ]),
      slide('titleOnly', [say('المراحل', 'Phases')], {
        more: phases.map((phase, i) =>
          english
            ? shape('rightArrow', [80 + 280 * i, 260, 260, 120], fills[i], phase)
            : shape('leftArrow', [940 - 280 * i, 260, 260, 120], fills[i], phase),
        ),
      }),
      twoColumns([
        say('المخاطر ومواجهتها', 'Risks and responses'),
        [say('تأخّر التسليم', 'Late delivery'), say('تجاوز الميزانية', 'Going over budget')],
        [say('متابعة أسبوعية', 'A weekly review'), say('احتياطي للطوارئ', 'A reserve for surprises')],
      ]),
      slide('section', [
        say('الخطوات التالية', 'Next steps'),
        say('من يفعل ماذا، ومتى', 'Who does what, and when'),
      ]),
    ],
  }
}

/**
 * The two columns are given in reading order, the idea before the example. In Arabic `twoColumns`
 * swaps them, so the idea lands in the second box, on the right, where reading begins.
 */
const lesson = (): DeckData => ({
  theme: 'forest',
  slides: [
    slide('title', [
      say('عنوان الدرس', 'Lesson title'),
      say('المادة والصف واسم المعلم', 'Subject, class and teacher'),
    ]),
    slide('titleContent', [
      say('أهداف الدرس', 'Lesson goals'),
      [
        say('ما الذي سنعرفه', 'What we will know'),
        say('ما الذي سنقدر على فعله', 'What we will be able to do'),
      ],
    ]),
    twoColumns([
      say('الفكرة الأساسية', 'The main idea'),
      [say('اشرح الفكرة بكلمات بسيطة', 'Explain it in simple words')],
      [say('أعطِ مثالًا من الحياة', 'Give an everyday example')],
    ]),
    slide('titleContent', [
      say('أسئلة', 'Questions'),
      [say('سؤال للفهم', 'One to check understanding'), say('سؤال للنقاش', 'One to discuss')],
    ]),
    slide('section', [
      say('الخلاصة', 'Summary'),
      say('ما تعلمناه اليوم، والواجب', 'What we learned today, and the homework'),
    ]),
  ],
})

/**
 * `shape` has no parameters for the colour of words or their direction, so both are spread over
 * its result. The fixed direction keeps the plus of "+24%" before its digits in an Arabic deck
 * too. The boxes start at 90, 480 and 870, and the last ends at 1190.
 */
function quarterly(): DeckData {
  // Pairs of fill and figure, in the order from left to right. The figures are the same in both
  // languages, so they do not pass through `say`.
  const figures = [
    ['#ffd166', '+24%'],
    ['#9ad1d4', '1,250'],
    ['#ffffff', '92%'],
  ]
  // White figures could not be read on these fills.
  const more = figures.map(([fill, figure], i) => ({
    ...shape('roundRect', [90 + 390 * i, 230, 320, 200], fill, figure, 44),
    color: '#0f4c75',
    dir: 'ltr' as const,
  }))
  // The shapes in `more` have no ids yet. `slide` puts them after the layout's own boxes and gives
  // an id to each element.
  return {
    theme: 'ocean',
    slides: [
      slide('title', [
        say('تقرير الربع الأول', 'First quarter report'),
        say('اسم الشركة والسنة', 'Company and year'),
      ]),
      slide('titleOnly', [say('أهم الأرقام', 'Key figures')], { more }),
      slide('titleContent', [
        say('الإنجازات', 'Wins'),
        [
          say('منتج أطلقناه', 'A product we launched'),
          say('عميل كسبناه', 'A customer we won'),
          say('تكلفة خفضناها', 'A cost we cut'),
        ],
      ]),
      slide('titleContent', [
        say('خطة الربع القادم', 'Plans for next quarter'),
        [say('الأولوية الأولى', 'First priority'), say('الأولوية الثانية', 'Second priority')],
      ]),
      slide('section', [
        say('أسئلة ونقاش', 'Questions and discussion'),
        say('شكرًا لوقتكم', 'Thank you for your time'),
      ]),
    ],
  }
}

function photoAlbum(): DeckData {
  // The rectangle covers x from 560 to 1200 and y from 60 to 660. It has no label, so `shape`
  // leaves out the text and its size, weight and alignment. The pages differ in their titles
  // alone.
  const page = (title: string) =>
    slide('pictureCaption', [title, say('أين التُقطت، ومن فيها', 'Where it was taken, and who is in it')], {
      more: [shape('roundRect', [560, 60, 640, 600], '#ffe1cc')],
    })
  // The last slide passes one text where other section slides pass two. A box without a text keeps
  // what the layout gave it.
  return {
    theme: 'sunset',
    slides: [
      slide('title', [say('ألبوم ذكرياتنا', 'Our memories'), say('المكان والتاريخ', 'Place and date')]),
      page(say('الصورة الأولى', 'The first picture')),
      page(say('الصورة الثانية', 'The second picture')),
      slide('section', [say('إلى اللقاء', 'Until next time')], by('zoom', 0.8)),
    ],
  }
}

/**
 * The order counts: `startPointTiles` takes the first five, so a template put in front pushes the
 * fifth off the start tiles. The sixth, 'photo-album', is found only by reading this whole array.
 */
export const POINT_TEMPLATES: readonly DeckTemplate[] = [
  {
    id: 'tour',
    title: say('مرحبًا بك في Slidmere', 'Welcome to Slidmere'),
    description: say('جولة قصيرة بالتجربة', 'A short hands-on tour'),
    categories: ['education'],
    make: tour,
  },
  {
    id: 'pitch',
    title: say('عرض فكرة مشروع', 'Pitch deck'),
    description: say('المشكلة والحل والسوق والفريق', 'Problem, solution, market and team'),
    categories: ['pitch', 'business'],
    make: pitch,
  },
  {
    id: 'project-plan',
    title: say('خطة مشروع', 'Project plan'),
    description: say('أهداف ومراحل ومخاطر', 'Goals, phases and risks'),
    categories: ['business'],
    make: projectPlan,
  },
  {
    id: 'lesson',
    title: say('درس', 'Lesson'),
    description: say('أهداف ومحتوى وأسئلة', 'Goals, content and questions'),
    categories: ['education'],
    make: lesson,
  },
  {
    id: 'quarterly',
    title: say('تقرير ربع سنوي', 'Quarterly report'),
    description: say('أرقام وإنجازات وخطط', 'Figures, wins and plans'),
    categories: ['business'],
    make: quarterly,
  },
  {
    id: 'photo-album',
    title: say('ألبوم صور', 'Photo album'),
    description: say('صور مع تسميات', 'Pictures with captions'),
    categories: ['personal'],
    make: photoAlbum,
  },
]

/**
 * Six tiles at present. The array is new on each call, but the templates in it are the shared
 * ones.
 */
export const startPointTiles = (): DeckTemplate[] => [BLANK_TEMPLATE, ...POINT_TEMPLATES.slice(0, 5)]

/**
 * Filled by `deckOf` on demand and kept as long as the module lives, since nothing here removes an
 * entry.
 */
const decks = new Map<string, DeckData>()

/** For pictures of the template. A document gets its own from `make`. */
export function deckOf(template: DeckTemplate): DeckData {
  // The first request builds the deck, and later ones get the very same object. Whoever receives
  // it must not change it, or the change shows in every later picture of that template.
  if (!decks.has(template.id)) decks.set(template.id, template.make())
  // The line above has made sure of an entry, so the result cannot be undefined.
  return decks.get(template.id)!
}
