// The gallery's cards and flyers.
import {
  ask,
  band,
  big,
  centered,
  doc,
  GREEN,
  GREY,
  gap,
  ORANGE,
  PLUM,
  RED,
  T,
  TEAL,
  table,
  type WordTemplate,
  white,
} from './blocks'

/**
 * The gaps push the words down the page, and doc takes them as one array just as it takes single
 * blocks. The thanks are ready to send, so only the name goes through ask.
 */
export const thanksCard: WordTemplate = {
  id: 'thanks-card',
  title: T('بطاقة شكر', 'Thank-you card'),
  description: T('بطاقة قصيرة بكلمات لطيفة', 'A short card with kind words'),
  categories: ['cards'],
  content: doc(
    [gap, gap, gap, gap],
    centered(big(T('شكرًا لك', 'Thank you'), PLUM, '54pt')),
    gap,
    centered({
      text: T('كان للطفك أثر لن أنساه.', 'Your kindness meant more than I can say.'),
      size: '16pt',
      i: true,
      color: GREY,
    }),
    [gap, gap],
    centered({ text: T('مع خالص الامتنان،', 'With gratitude,'), size: '14pt' }),
    ask(centered({ text: T('اسمك', 'Your name'), size: '14pt', b: true })),
  ),
}

/**
 * The single spaces around the title pad the band above and below; they are spaces because
 * ProseMirror refuses empty text. Day, time and place are separate blocks in one ask, so each is a
 * prompt of its own.
 */
export const invitation: WordTemplate = {
  id: 'invitation',
  title: T('بطاقة دعوة', 'Invitation card'),
  description: T('مناسبة وموعد ومكان', 'Occasion, date and place'),
  categories: ['cards', 'holiday'],
  content: doc(
    band(TEAL, [' ', white(T('دعوة', 'You’re invited'), '40pt'), ' '], 'center'),
    gap,
    centered({ text: T('يسعدنا أن تشاركونا', 'Please join us for'), size: '16pt' }),
    ask(centered(big(T('اسم المناسبة', 'The occasion'), TEAL, '28pt'))),
    gap,
    ask(
      centered({ text: T('اليوم والتاريخ', 'Day and date'), size: '14pt', b: true }),
      centered({ text: T('الساعة', 'Time'), size: '14pt' }),
      centered({ text: T('المكان والعنوان', 'Place and address'), size: '14pt' }),
    ),
    gap,
    ask(centered({ text: T('نرجو تأكيد الحضور على رقم الهاتف', 'Please reply by phone'), color: GREY })),
  ),
}

/**
 * The second row of the table holds sample words, and the table is outside ask, so these cells are
 * ordinary text to be edited by hand. The name of the event passes no size and takes the default
 * of big.
 */
export const eventFlyer: WordTemplate = {
  id: 'event-flyer',
  title: T('إعلان فعالية', 'Event flyer'),
  description: T('عنوان كبير وتفاصيل', 'A big title and the details'),
  categories: ['flyers', 'business'],
  content: doc(
    band(
      ORANGE,
      [
        ' ',
        white(T('انضم إلينا', 'Join us'), '54pt'),
        white(T('يوم لا يُفوَّت', 'A day not to be missed'), '20pt', false),
        ' ',
      ],
      'center',
    ),
    gap,
    ask(
      centered(big(T('اسم الفعالية', 'Name of the event'), ORANGE)),
      centered({
        text: T('قل في سطر ما الذي ينتظر الزوار.', 'Say in one line what awaits your visitors.'),
        size: '15pt',
      }),
    ),
    gap,
    table(
      [
        [T('متى', 'When'), T('أين', 'Where'), T('الدخول', 'Entry')],
        [T('التاريخ والساعة', 'Date and time'), T('المكان', 'Place'), T('مجاني', 'Free')],
      ],
      ORANGE,
    ),
    gap,
    ask(centered({ text: T('للاستفسار: رقم الهاتف أو الموقع', 'Questions: phone or website'), b: true })),
  ),
}

/**
 * The discount is a prompt, whereas the days in the red band are ordinary text. Both are examples
 * that a shop has to adapt. The band gets its own "center", as centered is applied only to the
 * blocks outside it.
 */
export const saleFlyer: WordTemplate = {
  id: 'sale-flyer',
  title: T('إعلان تخفيضات', 'Sale flyer'),
  description: T('خصم ومدة وعنوان المتجر', 'A discount, dates and the store'),
  categories: ['flyers', 'holiday'],
  content: doc(
    gap,
    centered(big(T('تخفيضات', 'SALE'), RED, '80pt')),
    ask(centered(big(T('خصم حتى 50%', 'Up to 50% off'), '#222222', '36pt'))),
    gap,
    band(RED, [white(T('من الخميس إلى السبت فقط', 'Thursday to Saturday only'), '20pt')], 'center'),
    gap,
    ask(
      centered({ text: T('اسم المتجر', 'Store name'), size: '22pt', b: true }),
      centered({ text: T('العنوان وساعات العمل', 'Address and opening hours'), size: '14pt' }),
    ),
  ),
}

/**
 * The Arabic and English wishes are each idiomatic and not word for word, so a change to one need
 * not be mirrored literally in the other. Only the sender's name is a prompt; the greeting itself
 * can be sent unchanged.
 */
export const greeting: WordTemplate = {
  id: 'greeting',
  title: T('بطاقة تهنئة', 'Greeting card'),
  description: T('تهنئة بعيد أو مناسبة', 'For a holiday or occasion'),
  categories: ['holiday', 'cards'],
  content: doc(
    [gap, gap, gap],
    centered(big(T('كل عام وأنتم بخير', 'Happy holidays'), GREEN, '44pt')),
    gap,
    centered({
      text: T('أعاده الله عليكم بالصحة والسعادة.', 'Wishing you health and happiness.'),
      size: '18pt',
      i: true,
      color: '#444444',
    }),
    [gap, gap],
    ask(centered({ text: T('من: اسمك', 'From: Your name'), size: '14pt', b: true })),
  ),
}
