/*
 * Turns the lines of a book's pages into entries with a title, a text and a range of pages. Lines
 * are put in order, the size of the body text is measured, running lines are taken out, and the
 * rest becomes blocks that are cut at headings. If that gives too many scraps or too few entries,
 * the book is cut by page instead. The body size is measured once and serves both ways, since it
 * tells what counts as large.
 */
import { breathe } from '#contract/breathe.ts'
import { cleanText, median, type PageLine } from './page-lines.ts'
import { isPageNumber, orderPageLines } from './page-order.ts'
import { headingLines, joinedParagraph, linesToBlocks, type TextBlock } from './text-blocks.ts'

/** What is cut out of a book to be read on its own: a rule, an item, a creature. */
export interface ArticleDraft {
  title: string
  /** Paragraphs with a blank line between them. */
  text: string
  pageStart: number
  pageEnd: number
}

/** A page as it was read, measured in its own units. */
export interface PageText {
  width: number
  lines: readonly PageLine[]
}

/** Cuts a book at its headings, or page by page where these make no sense. */
export async function buildArticles(read: readonly PageText[]): Promise<ArticleDraft[]> {
  const pages = await inSteps(read, ({ lines, width }) =>
    orderPageLines(
      lines.filter(({ text }) => cleanText(text)),
      width,
    ),
  )
  // Empty pages drop out here, so an index into `content` is no page number; that comes from the
  // lines themselves. `stripped` and `blocks` keep one place for each page of `content`, even if
  // nothing is left on it.
  const content = pages.filter((lines) => lines.length > 0)
  const lines = content.flat()
  // Long lines are mostly body text, while headings and cells of a table would distort the median.
  // Without any, all lines count, and 10 is the last resort.
  const bodySize =
    median(lines.filter(({ text }) => text.length > 30).map(({ size }) => size)) ||
    median(lines.map(({ size }) => size)) ||
    10
  const stripped = await stripRunningLines(content, bodySize)
  const blocks = await inSteps(stripped, (page) => linesToBlocks(page, bodySize))
  // Has one entry or none, so its length is also the number of pages to skip in both ways of
  // cutting.
  const title = titlePage(blocks)
  const articles = disambiguateTitles([...title, ...blocksToArticles(blocks.slice(title.length).flat())])
  const short = articles.filter(({ text }) => text.length < 80).length
  // Of 9 entries, 5 with less than 80 characters are too many, as 0.45 * 9 is 4.05; 4 are not.
  const isFragmented = articles.length > 8 && short > 0.45 * articles.length
  // A book of 40 pages needs at least 5 entries, one for every 8 pages. Below 6 pages this doesn't
  // apply.
  const isSparse = content.length >= 6 && articles.length < content.length / 8
  if (articles.length > 0 && !isFragmented && !isSparse) return articles
  const byPage = disambiguateTitles([...title, ...(await perPageArticles(content.slice(title.length), bodySize))])
  return byPage.length > 0 ? byPage : articles
}

/** A first page with nothing but headings names the whole book, not what is sold on the next page. */
function titlePage([first = [], ...rest]: readonly TextBlock[][]): ArticleDraft[] {
  const [title, ...others] = first
  // One block of plain text on the first page is enough to make it an ordinary page, and so is the
  // lack of a second page.
  if (!title || rest.length === 0 || first.some(({ heading }) => !heading)) return []
  const text = others.map((block) => block.text).join('\n\n')
  return [{ title: title.text, text: text || title.text, pageStart: title.page, pageEnd: title.page }]
}

/** A book has thousands of lines: the page that imports it draws and answers in between. */
async function inSteps<Page, Result>(pages: readonly Page[], read: (page: Page) => Result): Promise<Result[]> {
  const results: Result[] = []
  let start = performance.now()
  for (const page of pages) {
    // Looks at the clock before each page, so a page that was begun is finished. Pages are read
    // one after the other and in order, which perPageArticles needs.
    if (performance.now() - start > 10) {
      await breathe()
      start = performance.now()
    }
    results.push(read(page))
  }
  return results
}

/** Leaves out what stands above or below the text of several pages. */
async function stripRunningLines(pages: readonly PageLine[][], bodySize: number): Promise<PageLine[][]> {
  const margins = await inSteps(pages, (lines) => {
    const isMargin = isMarginLine(lines)
    // Large lines are spared, or a heading at the top of a page could be lost. The set holds the
    // line objects themselves, and the filter at the end looks up the same objects.
    return new Set(lines.filter((line) => line.size <= 1.2 * bodySize && isMargin(line)))
  })
  const counts = new Map<string, number>()
  // The inner set counts a text once for each page, even if it stands both above and below.
  for (const margin of margins)
    for (const text of new Set(Array.from(margin, runningTexts).flat())) counts.set(text, (counts.get(text) ?? 0) + 1)
  const isRunning = (line: PageLine) => runningTexts(line).some((text) => (counts.get(text) ?? 0) >= 3)
  return pages.map((lines, index) => lines.filter((line) => !(margins[index]?.has(line) && isRunning(line))))
}

/** "The Drowned Abbey 57" counts on with the pages, "Chapter 3" doesn't. */
function runningTexts({ text, page }: PageLine): string[] {
  const told = text.toLowerCase()
  // On page 49, "the drowned abbey 57" becomes "the drowned abbey #8", and so does 58 on page 50.
  // The text as it was told is kept beside it, for lines whose number never changes.
  return [told, told.replace(/^\d+(?=\s)|(?<=\s)\d+$/, (number) => `#${Number(number) - page}`)]
}

function isMarginLine(lines: readonly PageLine[]): (line: PageLine) => boolean {
  const sorted = lines.toSorted((a, b) => b.y - a.y)
  const [top, bottom] = [sorted[0]?.y ?? 0, sorted.at(-1)?.y ?? 0]
  // With text from 700 down to 100 the margin is 54: lines above 646 or below 154 belong to it.
  // The two highest and two lowest lines do in any case, however few a page has.
  const margin = 0.09 * Math.max(1, top - bottom)
  const outermost = new Set([...sorted.slice(0, 2), ...sorted.slice(-2)])
  return (line) => line.y > top - margin || line.y < bottom + margin || outermost.has(line)
}

export function blocksToArticles(blocks: readonly TextBlock[]): ArticleDraft[] {
  const articles: ArticleDraft[] = []
  let [prefix, title] = ['', '']
  let paragraphs: string[] = []
  let [pageStart, pageEnd] = [0, 0]
  // Ends the entry that is open. A title without text isn't lost but waits in `prefix` for the
  // next entry: "Weapons" and then "Armor" give "Weapons: Armor".
  const flush = () => {
    const text = paragraphs.join('\n\n')
    if (text) {
      articles.push({
        title: [prefix, title || fallbackTitle(text)].filter(Boolean).join(': '),
        text,
        pageStart,
        pageEnd,
      })
      prefix = ''
    } else if (title) prefix = prefix ? `${prefix}: ${title}` : title
    title = ''
    paragraphs = []
  }
  for (const { text, page, heading } of blocks) {
    if (heading) {
      flush()
      title = text
      pageStart = page
    } else {
      // Only the first text on a new page may continue the paragraph before it; within a page,
      // linesToBlocks has already decided. After a heading there is no such paragraph, so nothing
      // is joined across it.
      const before = page === pageEnd ? undefined : paragraphs.at(-1)
      const joined = before && joinedParagraph(before, text)
      if (joined) paragraphs.pop()
      paragraphs.push(joined || text)
    }
    // Zero means that no page is set yet, which is so for text before the first heading.
    pageStart ||= page
    pageEnd = page
  }
  flush()
  // Too long for a title, what is printed large on the last page is its text.
  if (prefix.length > 40) articles.push({ title: fallbackTitle(prefix), text: prefix, pageStart, pageEnd })
  return articles.flatMap(splitLongArticle)
}

function splitLongArticle(article: ArticleDraft): ArticleDraft[] {
  if (article.pageEnd - article.pageStart <= 2 && article.text.length <= 6000) return [article]
  const parts: string[][] = []
  // Infinity opens the first part. Later ones open once the last has passed 2800, so no paragraph
  // is ever cut, and a part may be longer by most of its last paragraph. Each part keeps the pages
  // of the whole entry.
  let length = Infinity
  for (const paragraph of article.text.split('\n\n')) {
    if (length > 2800) {
      parts.push([])
      length = 0
    }
    parts.at(-1)?.push(paragraph)
    length += paragraph.length
  }
  return parts.map((part, index) => ({
    ...article,
    title: index === 0 ? article.title : `${article.title} · ${index + 1}`,
    text: part.join('\n\n'),
  }))
}

async function perPageArticles(pages: readonly PageLine[][], bodySize: number): Promise<ArticleDraft[]> {
  // Outlives the single page: one without a heading goes under the last heading that was met.
  let heading = ''
  const articles = await inSteps(pages, (lines) => {
    const heights = lines.map(({ y }) => y)
    // Elsewhere, a number belongs to a table.
    const outermost = [Math.max(...heights), Math.min(...heights)]
    const read = lines.filter(({ text, y }) => !(isPageNumber(text) && outermost.includes(y)))
    // The first heading becomes the title and is taken out of the text; further ones on the page
    // stay in it.
    const [top] = headingLines(read, bodySize)
    if (top) heading = top.text
    const text = linesToBlocks(
      read.filter((line) => line !== top),
      bodySize,
    )
      .map((block) => block.text)
      .join('\n\n')
    const page = lines[0]?.page ?? 0
    return text ? [{ title: heading || fallbackTitle(text), text, pageStart: page, pageEnd: page }] : []
  })
  return articles.flat()
}

function fallbackTitle(text: string): string {
  const line = cleanText(text.split('\n', 1)[0] ?? '')
  return line.length > 72 ? `${line.slice(0, 69).trimEnd()}…` : line || 'Entry'
}

function disambiguateTitles(articles: readonly ArticleDraft[]): ArticleDraft[] {
  // The first entry with a title keeps it. A later "Sign a" that starts on page 2 becomes "Sign a
  // · p. 2".
  const met = new Set<string>()
  return articles.map((article) => {
    if (met.has(article.title)) return { ...article, title: `${article.title} · p. ${article.pageStart}` }
    met.add(article.title)
    return article
  })
}
