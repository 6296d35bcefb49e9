// The settings part: what holds for a whole Word file.
import { escapeXml } from '../../../../office'
import { WORD_MERGE_TYPES } from '../../../mailings/model/mergeNodes'
import { cleanHyphenation, type DocLayout } from '../../../pageLayout/model'
import { cleanProtection, isProtected, type ProtectionSettings } from '../../../review/protection'
import { PAGE_WAYS, PAGE_WAYS_ADDRESS } from '../names'
import { ROOT_ATTRIBUTES } from './context'

/**
 * The editor's names for the kinds of protection and the words that Word has for them; they differ
 * only for tracked changes.
 */
const PROTECTION_WORD = {
  readOnly: 'readOnly',
  comments: 'comments',
  tracked: 'trackedChanges',
  forms: 'forms',
}
const HASH = 'w:algorithmName="SHA-512"'
/**
 * Word repeats the hashing of a typed password this many times before it compares, so a hash made
 * with another count would not match.
 */
const SPINS = 100_000

interface FileFacts {
  /** Tells of the parts that hold notes. */
  notes: string
  /** Makes Word show the page's colour. */
  hasBackground: boolean
  /** Headers or footers for even pages. */
  hasEven: boolean
}

export function settingsXml(layout: DocLayout, { notes, hasBackground, hasEven }: FileFacts): string {
  const protection = cleanProtection(layout.protection)
  // The other hyphenation values are written only in the mode "auto". The zone is multiplied by
  // 20, so 18 becomes 360, and a limit of 0 leaves its element out.
  const { mode, zone, limit, caps } = cleanHyphenation(layout.hyphenation)
  const type = layout.mergeType && WORD_MERGE_TYPES[layout.mergeType]
  // Word's schema fixes the order of these elements, so a new one has to go in at its proper
  // place. Conditions that fail leave a falsy entry, which the filter removes before joining.
  // Protection for tracked changes also switches tracking on. A page way is written only if the
  // layout has every value listed for it.
  return [
    `<w:settings ${ROOT_ATTRIBUTES}>`,
    hasBackground && '<w:displayBackgroundShape/>',
    layout.mirrorMargins && '<w:mirrorMargins/>',
    layout.gutter && layout.gutterPos === 'top' && '<w:gutterAtTop/>',
    type && `<w:mailMerge><w:mainDocumentType w:val="${type}"/><w:dataType w:val="textFile"/></w:mailMerge>`,
    (layout.trackChanges || protection.mode === 'tracked') && '<w:trackRevisions/>',
    isProtected(protection) && protectionXml(protection),
    '<w:defaultTabStop w:val="720"/>',
    ...(mode === 'auto'
      ? [
          '<w:autoHyphenation/>',
          limit && `<w:consecutiveHyphenLimit w:val="${limit}"/>`,
          `<w:hyphenationZone w:val="${Math.round(zone * 20)}"/>`,
          !caps && '<w:doNotHyphenateCaps/>',
        ]
      : []),
    hasEven && '<w:evenAndOddHeaders/>',
    notes,
    '<w:compat>',
    '<w:compatSetting w:name="compatibilityMode" w:uri="http://schemas.microsoft.com/office/word" w:val="15"/>',
    ...Object.entries(PAGE_WAYS).map(
      ([way, settings]) =>
        Object.entries(settings).every(([name, value]) => layout[name as keyof DocLayout] === value) &&
        `<w:compatSetting w:name="${way}" w:uri="${PAGE_WAYS_ADDRESS}" w:val="1"/>`,
    ),
    '</w:compat>',
    '</w:settings>',
  ]
    .filter(Boolean)
    .join('')
}

/** A hash of Word's older kind cannot be written as one of the newer: such a file goes without its password. */
export function protectionXml({ mode, formatting, hash, salt, legacy }: ProtectionSettings): string {
  // Enforcement is always written, the rest only where it is set: the mode "forms" without a
  // password gives just the edit and enforcement attributes. Hash and salt are escaped because
  // they stand inside attribute values.
  return [
    '<w:documentProtection',
    mode && ` w:edit="${PROTECTION_WORD[mode]}"`,
    formatting && ' w:formatting="1"',
    ' w:enforcement="1"',
    hash &&
      !legacy &&
      ` ${HASH} w:hashValue="${escapeXml(hash)}" w:saltValue="${escapeXml(salt)}" w:spinCount="${SPINS}"`,
    '/>',
  ]
    .filter(Boolean)
    .join('')
}
