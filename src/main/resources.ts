// Resources: fonts, word lists and other data that come with the program.
import { fileURLToPath } from 'node:url'

/** The sources and the built host stand equally deep. */
const ROOT = new URL('../../', import.meta.url)

/** The program's own folder. */
export const PROGRAM_FOLDER = fileURLToPath(ROOT)

export const resource = (name: string): string => fileURLToPath(new URL(`resources/${name}`, ROOT))
