// Starts the program. Arguments go to it: --app=word|sheet|point|pdf, and files to open.
import { join } from 'node:path'
import { build } from './build.mjs'

const { page, main } = await build()
process.env.QUORVEL_PAGE = page
await import(join(main, 'index.js'))
