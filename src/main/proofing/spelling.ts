// Spelling: Hunspell over an Arabic and two English word lists, with the words that the user added.
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { type Hunspell, loadModule } from 'hunspell-asm'
import { JsonFile } from '../files'
import { Turns } from '../turns'
import { ARABIC } from './arabic'

/** Whoever writes "colour" makes no mistake, and is offered what the first list has. */
const LISTS = { ar: 'ar', en: 'en_US', british: 'en_GB' }
const MAX_SUGGESTIONS = 8
/** The program's own templates name them. */
const PROGRAMS = ['Quorvel', 'Gridmont', 'Slidmere', 'Pagora']
/** Nouns that the Arabic word list lacks, as those of some currencies, or whose plural, each with one that has the same endings. */
// Arabic data: words that are checked
const LIKE = {
  قياس: 'قرار',
  يورو: 'درهم',
  شيكل: 'درهم',
  شيقل: 'درهم',
  يوان: 'درهم',
  بيزو: 'درهم',
  روبل: 'دولار',
  كرونة: 'ليرة',
  هللة: 'ليرة',
}
/** Hunspell knows numbers by their European digits only. */
const LETTER = /\p{L}/u

/** Arabic writes its shortest words against the next one, a Latin one too: "وPython", "الـPDF". */
const JOINED = /^[وفبكل]*(?:ال)?ـ?(?=[A-Za-z])/

const latinPart = (word: string) => word.replace(JOINED, '')

/** Of a plural's possessive, or the end of a quotation: "the parents’". */
const LAST_MARK = /['’]+$/

type Checkers = Record<keyof typeof LISTS, Hunspell>

const cleanWords = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter(word => typeof word === 'string' && word) : []

export class Spelling {
  private readonly own: JsonFile<string[]>
  private loading: Promise<Checkers> | null = null
  private readonly turns = new Turns()

  constructor(
    /** The folder of the word lists. */
    private readonly lists: string,
    /** The file of the user's own words. */
    ownWords: string,
  ) {
    this.own = new JsonFile(ownWords, cleanWords)
  }

  /** The words that are not known, in the order given. */
  async check(words: unknown): Promise<string[]> {
    const all = cleanWords(words)
    if (!all.length) return []
    const checkers = await this.checkers()
    const isKnown = (word: string) =>
      [word, word.replace(LAST_MARK, '')].some(
        form => checkerOf(checkers, word).spell(form) || checkers.british.spell(form),
      )
    return all.filter(word => LETTER.test(word) && !isKnown(latinPart(word)))
  }

  async suggest(word: unknown): Promise<string[]> {
    if (typeof word !== 'string' || !word) return []
    const [mark = ''] = LAST_MARK.exec(word) ?? []
    const own = latinPart(word.slice(0, word.length - mark.length))
    const joined = word.slice(0, word.length - own.length - mark.length)
    return checkerOf(await this.checkers(), own)
      .suggest(own)
      .slice(0, MAX_SUGGESTIONS)
      .map(suggestion => joined + suggestion + mark)
  }

  /** The word counts at once. The file takes one word after another, so that none is lost. */
  async add(added: unknown): Promise<void> {
    if (typeof added !== 'string' || !added) return
    const word = latinPart(added)
    checkerOf(await this.checkers(), word).addWord(word)
    await this.turns.take(async () => {
      const words = await this.own.read()
      if (!words.includes(word)) await this.own.write([...words, word])
    })
  }

  private checkers(): Promise<Checkers> {
    this.loading ??= this.load()
    return this.loading
  }

  private async load(): Promise<Checkers> {
    const hunspell = await loadModule()
    const open = async (name: string) => {
      const [rules, words] = await Promise.all(
        ['aff', 'dic'].map(async kind => {
          const file = `${name}.${kind}`
          return hunspell.mountBuffer(await readFile(join(this.lists, file)), file)
        }),
      )
      return hunspell.create(rules!, words!)
    }
    const checkers = {
      ar: await open(LISTS.ar),
      en: await open(LISTS.en),
      british: await open(LISTS.british),
    }
    for (const [noun, like] of Object.entries(LIKE)) checkers.ar.addWordWithAffix(noun, like)
    for (const word of [...PROGRAMS, ...(await this.own.read()).map(latinPart)])
      checkerOf(checkers, word).addWord(word)
    return checkers
  }
}

const checkerOf = (checkers: Checkers, word: string) => (ARABIC.test(word) ? checkers.ar : checkers.en)
