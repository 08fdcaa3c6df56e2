/** The part of a journal address that leads on within the book: the way back from the book stays as it is then. */
export function onThisPage(href: string): string {
  return href.slice(href.indexOf('#'))
}
