// The icons that can be put into a document. Large, so loaded at first use.

import { CircleHelp, Home, icons, type LucideIcon, Smile, Trash2 } from 'lucide-react'
import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'

/** The set lists some of the common ones only under a newer name. */
export const ICON_SET: Record<string, LucideIcon> = { ...icons, CircleHelp, Home, Smile, Trash2 }

const COMMON_ICONS = `House User Users Mail Phone MapPin Calendar Clock Star Heart Check X Plus Minus Info
  TriangleAlert CircleHelp Lightbulb Book BookOpen FileText Folder Image Camera Video Music Mic Globe Link Lock Key
  Shield Settings Wrench Search Trash2 Pencil Printer Download Upload Cloud Sun Moon Zap Flame Leaf Tree Car Plane Bus
  Building Briefcase ShoppingCart CreditCard Wallet Coins ChartBar ChartPie TrendingUp Target Trophy Medal Gift Flag
  Bell MessageCircle ThumbsUp Smile GraduationCap Stethoscope Laptop Smartphone Wifi Code Database ArrowRight
  ArrowLeft ArrowUp ArrowDown`.split(/\s+/)

const MOST_SHOWN = 120

export function findIcons(query: string): string[] {
  const wanted = query.trim().toLowerCase()
  const names = wanted
    ? Object.keys(ICON_SET).filter(name => name.toLowerCase().includes(wanted))
    : COMMON_ICONS.filter(name => name in ICON_SET)
  return names.slice(0, MOST_SHOWN)
}

/** A picture of its own: the set declares the SVG namespace itself. */
export const iconSvg = (name: string, color: string): string =>
  // Some icons have solid dots, in the colour of the text around them.
  renderToStaticMarkup(createElement(ICON_SET[name], { size: 96, color, strokeWidth: 1.6 })).replaceAll(
    'currentColor',
    color,
  )
