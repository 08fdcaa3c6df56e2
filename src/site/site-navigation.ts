export interface SitePage {
  path: string
  label: string
}

export const firstPage: SitePage = { path: '/welcome', label: 'Home' }

export const accountPage: SitePage = { path: '/account', label: 'My account' }

/** The website's pages after its first one, as the footer lists them. */
export const siteNavigation: readonly SitePage[] = [
  { path: '/features', label: 'Features' },
  { path: '/downloads', label: 'Downloads' },
  { path: '/updates', label: 'Changelog' },
  { path: '/help', label: 'Help' },
  { path: '/resources', label: 'Resources' },
  { path: '/donate', label: 'Donate' },
  { path: '/community', label: 'Find a group' },
  { path: '/privacy', label: 'Privacy' },
]

const footerOnly = ['/updates', '/resources', '/privacy']

export const headerNavigation = siteNavigation.filter(({ path }) => !footerOnly.includes(path))

/** Leads from the website into the application. */
export const openAppLabel = 'Open the app'
