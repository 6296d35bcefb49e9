// Installed fonts: the families that this computer has, by their names.
import { run } from '../../shell/commands'

/** With a settings file, also the fonts that it adds. Empty where the system has no such tool. */
export async function systemFamilies(settings: string): Promise<string[]> {
  const { code, output } = await run('fc-list', [':scalable=true', 'family'], {
    env: { ...process.env, FONTCONFIG_FILE: settings },
  })
  if (code !== 0) return []
  // A line holds all names of one family, its own first. A dot marks fonts of the system's own interface.
  const names = output.split('\n').map(line => line.split(',')[0]!.replaceAll('\\', '').trim())
  return [...new Set(names.filter(name => name && !name.startsWith('.')))].sort(new Intl.Collator().compare)
}
