/*
 * Finds menu pages by words and marks the hits in their titles. `pageCatalogue` flattens the menu
 * tree into entries with a lower-case search text; `searchPages` filters and ranks these, and
 * `highlight` cuts a title for display. Both split the query with `wordsOf`, so hits are marked by
 * the same words that found the page. A word that matched only the module leaves the title plain.
 */
import { searchWord } from '../halfWidth'
import { flattenMenuPages, menuBreadcrumbs, withoutMobileMenus, type MenuRecord } from './menus'

export interface SearchablePage {
  path: string
  title: string
  icon?: string | null
  /** The titles above the page. */
  chain: string
  search: string
}

export interface TitleRun {
  text: string
  hit: boolean
}

const MAX_RESULTS = 50

export function pageCatalogue(menus: readonly MenuRecord[]): SearchablePage[] {
  const shown = withoutMobileMenus(menus)
  const breadcrumbs = menuBreadcrumbs(shown)
  return flattenMenuPages(shown).map((page) => {
    const ancestors = (breadcrumbs.get(page.path) ?? []).slice(0, -1).map(({ title }) => title)
    return {
      ...page,
      chain: ancestors.join(' / '),
      search: [page.title, ...ancestors].join(' ').toLowerCase(),
    }
  })
}

/**
 * Dropping empty words matters: `indexOf('')` never gives -1, and the loop in `highlight` wouldn't
 * end.
 */
const wordsOf = (query: string) => searchWord(query).split(/\s+/).filter(Boolean)

function score(title: string, words: string[]): number {
  const text = title.toLowerCase()
  return words.reduce((sum, word) => sum + (text.startsWith(word) ? 3 : text.includes(word) ? 2 : 0), 0)
}

/** Pages whose title or module holds every word, the best first. */
export function searchPages(catalogue: readonly SearchablePage[], query: string): SearchablePage[] {
  // With no words every page passes with score 0, so the shortest titles come first.
  const words = wordsOf(query)
  return catalogue
    .filter(({ search }) => words.every((word) => search.includes(word)))
    .map((page) => ({ page, score: score(page.title, words) }))
    .sort((a, b) => b.score - a.score || a.page.title.length - b.page.title.length)
    .slice(0, MAX_RESULTS)
    .map(({ page }) => page)
}

/** The title cut into plain and highlighted runs. */
export function highlight(title: string, query: string): TitleRun[] {
  const text = title.toLowerCase()
  const hits = Array.from(title, () => false)
  for (const word of wordsOf(query)) {
    // Steps by one so that overlapping hits count: `aa` in `aaa` is found at 0 and 1.
    for (let at = text.indexOf(word); at >= 0; at = text.indexOf(word, at + 1))
      hits.fill(true, at, at + word.length)
  }
  const runs: TitleRun[] = []
  for (let i = 0; i < title.length; i += 1) {
    const hit = hits[i] ?? false
    const last = runs.at(-1)
    if (last?.hit === hit) last.text += title[i]
    else runs.push({ text: title[i]!, hit })
  }
  return runs
}
