// The built-in colour and font schemes, in the order of their galleries.
import type { ColorScheme, FontScheme } from './types'

/** `colors`: dk2, lt2, accents 1 to 6, then the colours of links where they are its own. */
function scheme(id: string, name: string, colors: string, soft?: string): ColorScheme {
  // The digits are written without "#" and with exactly one space between them; a second space
  // would yield an empty colour and shift all that follow.
  const [dk2, lt2, ...others] = colors.split(' ').map(color => `#${color}`)
  // After dk2 and lt2 are taken off, places 0 to 5 are the accents and 6 and 7 the links. "office"
  // lists eight colours, so nothing is left past its accents and both links take the defaults.
  const [hlink = '#0563C1', folHlink = '#954F72'] = others.slice(6)
  // `soft` is left out altogether when not given, and resolveColor then mixes it from dk2:
  // "office", with 44546A, gets #5a697c.
  return { id, name, dk2, lt2, accents: others.slice(0, 6), hlink, folHlink, ...(soft ? { soft } : {}) }
}

/**
 * The ids are referred to by THEMES, and themeXml writes them as scheme names when asked for
 * English, so a changed id shows in both. The separate soft colour of "default" carries its own
 * "#", since only the list gets one added.
 */
export const COLOR_SCHEMES: ColorScheme[] = [
  scheme(
    'default',
    'الافتراضي',
    '1F3A5F E7E6E6 0F6E6E 2A78D6 EB6834 1BAF7A EDA100 E87BA4 0B57D0 7C3AED',
    '#2B4C75',
  ),
  scheme('office', 'أوفيس', '44546A E7E6E6 4472C4 ED7D31 A5A5A5 FFC000 5B9BD5 70AD47'),
  scheme('grayscale', 'تدرج رمادي', '000000 F8F8F8 6D6D6D 8C8C8C AAAAAA 4D4D4D 5F5F5F B2B2B2 5F5F5F 919191'),
  scheme('blueWarm', 'أزرق دافئ', '242852 ACCBF9 4A66AC 629DD1 297FD5 7F8FA9 5AA2AE 9D90A0 9454C3 3EBBF0'),
  scheme('blue', 'أزرق', '17406D DBEFF9 0F6FC6 009DD9 0BD0D9 10CF9B 7CCA62 A5C249 F49100 85DFD0'),
  scheme('blueGreen', 'أزرق مخضر', '373545 CEDBE6 3494BA 58B6C0 75BDA7 7A8C8E 84ACB6 2683C6 6B9F25 9F6715'),
  scheme('green', 'أخضر', '455F51 E3DED1 549E39 8AB833 C0CF3A 029676 4AB5C4 0989B1 6B9F25 BA6906'),
  scheme('greenYellow', 'أخضر مصفر', '455F51 E2DFCC 99CB38 63A537 37A76F 44C1A3 4EB3CF 51C3F9 EE7B08 977B2D'),
  scheme('yellow', 'أصفر', '39302A E5DEDB FFCA08 F8931D CE8D3E EC7016 E64823 9C6A6A 2998E3 7F723D'),
  scheme('orange', 'برتقالي', '637052 CCDDEA E48312 BD582C 865640 9B8357 C2BC80 94A088 2998E3 8C8C8C'),
  scheme('red', 'أحمر', '323232 E5C243 A5300F D55816 E19825 B19C7D 7F5F52 B27D49 6B9F25 B26B02'),
  scheme('violet', 'بنفسجي', '632E62 EAE5EB 92278F 9B57D3 755DD9 665EB8 45A5ED 5982DB 0066FF 666699'),
  scheme('paper', 'ورق', '444D26 FEFAC9 A5B592 F3A447 E7BC29 D092A7 9C85C0 809EC2 8E58B6 7F6F6F'),
  scheme('marquee', 'بارز', '5E5E5E DDDDDD 418AB3 A6B727 F69200 838383 FEC306 DF5327 F59E00 B2B2B2'),
  scheme('median', 'متوسط', '775F55 EBDDC3 94B6D2 DD8047 A5AB81 D8B25C 7BA79D 968C8C F7B615 704404'),
  scheme('slipstream', 'انسيابي', '212745 B4DCFA 4E67C8 5ECCF3 A7EA52 5DCEAF FF8021 F14124 56C7AA 59A8D1'),
]

/**
 * One family serves for headings and body unless a second is given: "arial" uses Arial for both,
 * "segoe" sets Segoe UI Semibold over Segoe UI.
 */
const fonts = (id: string, name: string, heading: string, body = heading): FontScheme => ({
  id,
  name,
  heading,
  body,
})

/**
 * The second value is the label shown and the third the real font family, so a label such as
 * "Cambria وCalibri" may differ from both families.
 */
export const FONT_SCHEMES: FontScheme[] = [
  fonts('default', 'الافتراضي', 'Calibri'),
  fonts('office', 'أوفيس', 'Calibri Light', 'Calibri'),
  fonts('arial', 'Arial', 'Arial'),
  fonts('times', 'Times New Roman', 'Times New Roman'),
  fonts('cambria', 'Cambria وCalibri', 'Cambria', 'Calibri'),
  fonts('georgia', 'Georgia', 'Georgia'),
  fonts('segoe', 'Segoe UI', 'Segoe UI Semibold', 'Segoe UI'),
  fonts('tahoma', 'Tahoma', 'Tahoma'),
  fonts('verdana', 'Verdana', 'Verdana'),
  fonts('dubai', 'دبي', 'Dubai Medium', 'Dubai'),
  fonts('sakkal', 'سكّال مجلة', 'Sakkal Majalla'),
  fonts('traditional', 'عربي تقليدي', 'Traditional Arabic'),
  fonts('simplified', 'عربي مبسّط', 'Simplified Arabic'),
  fonts('typesetting', 'الطباعة العربية', 'Arabic Typesetting', 'Simplified Arabic'),
]
