/** What a page says of itself, in the served HTML and in the running application alike. */
export interface PageHead {
  title: string
  description: string
  /** Pages that search engines should leave alone. */
  robots?: 'noindex'
}

export const appDescription =
  'Manage tabletop campaigns with character sheets, shared funds, inventory, shops, encounters, and DM-approved downtime finances. Play locally or in shared rooms, with account-owned campaigns, guest invitations and backups.'

const appPage: PageHead = { title: 'Coinreckoner', description: appDescription }

/** Every path with its head; a step that begins with `$` stands for anything. */
const pages: Readonly<Record<string, PageHead>> = {
  '/': appPage,
}

export const notFoundHead: PageHead = {
  title: 'Page not found · Coinreckoner',
  description: appDescription,
  robots: 'noindex',
}

/** The head of the page at a path, or undefined where there is none. */
export function pageHeadAt(path: string): PageHead | undefined {
  const steps = stepsOf(path)
  const match = Object.keys(pages).find((pattern) => {
    const expected = stepsOf(pattern)
    return (
      expected.length === steps.length && expected.every((step, index) => step.startsWith('$') || step === steps[index])
    )
  })
  return match === undefined ? undefined : pages[match]
}

function stepsOf(path: string): string[] {
  return path.split('/').filter(Boolean)
}
