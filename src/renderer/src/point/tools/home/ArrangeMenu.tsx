// The Arrange menu: the order, the alignment and the turning of the selected elements.

import { tr } from '../../../i18n'
import { type PointProps, Slot } from '../../commands'
import { MenuItem } from '../pickers'

/**
 * The how of each entry is the argument of cmd.arrange, and the rest is spread onto MenuItem as
 * its props. As const keeps each how a literal, where a plain array would widen it to string.
 */
const ORDERS = [
  { how: 'front', icon: 'bring-front', label: 'إحضار إلى الأمام', en: 'Bring to Front' },
  { how: 'back', icon: 'send-back', label: 'إرسال إلى الخلف', en: 'Send to Back' },
  { how: 'forward', icon: 'up', label: 'إحضار للأمام خطوة' },
  { how: 'backward', icon: 'down', label: 'إرسال للخلف خطوة' },
] as const

/**
 * These go to cmd.alignEls. What they align to depends on the selection, which the menu's title
 * tells: one element goes by the slide, several by each other.
 */
const ALIGNS = [
  { how: 'left', icon: 'objects-left', label: 'محاذاة لليسار' },
  { how: 'center', icon: 'objects-center', label: 'توسيط أفقي' },
  { how: 'right', icon: 'objects-right', label: 'محاذاة لليمين' },
  { how: 'top', icon: 'objects-top', label: 'محاذاة للأعلى' },
  { how: 'middle', icon: 'objects-middle', label: 'توسيط عمودي' },
  { how: 'bottom', icon: 'objects-bottom', label: 'محاذاة للأسفل' },
] as const

/**
 * Offered from three selected elements on, since two have a single gap between them and nothing to
 * even out. They share cmd.alignEls with ALIGNS, so no how may stand in both lists.
 */
const SPREADS = [
  { how: 'spreadH', icon: 'distribute-horizontal', label: 'توزيع أفقي' },
  { how: 'spreadV', icon: 'distribute-vertical', label: 'توزيع عمودي' },
] as const

/**
 * Renders the rows from the three tables above, then the fixed turning and flipping items, and
 * last a Slot named "arrange" that gets the same close as the items. Positive degrees turn to the
 * right, negative ones to the left.
 */
export function ArrangeMenu({ controller, cmd, close }: PointProps & { close: () => void }) {
  // One selected element gives the title for aligning to the slide and six rows; two give the
  // title for the selected elements and the same six; three or more add the two spreading rows,
  // making eight.
  const count = cmd.selectedCount
  return (
    <>
      <div className="menu-title">{tr('ترتيب العناصر')}</div>
      {ORDERS.map(({ how, ...item }) => (
        <MenuItem key={how} {...item} close={close} onClick={() => cmd.arrange(how)} />
      ))}
      <div className="menu-title">{tr(count > 1 ? 'محاذاة العناصر المحددة' : 'محاذاة إلى الشريحة')}</div>
      {[...ALIGNS, ...(count > 2 ? SPREADS : [])].map(({ how, ...item }) => (
        <MenuItem key={how} {...item} close={close} onClick={() => cmd.alignEls(how)} />
      ))}
      <div className="menu-title">{tr('تدوير')}</div>
      <MenuItem icon="rotate-right" label="تدوير لليمين 90°" close={close} onClick={() => cmd.rotate(90)} />
      <MenuItem icon="rotate-left" label="تدوير لليسار 90°" close={close} onClick={() => cmd.rotate(-90)} />
      <MenuItem icon="flip-vertical" label="قلب عمودي" close={close} onClick={() => cmd.flip('v')} />
      <MenuItem icon="flip-horizontal" label="قلب أفقي" close={close} onClick={() => cmd.flip('h')} />
      <Slot name="arrange" controller={controller} close={close} />
    </>
  )
}
