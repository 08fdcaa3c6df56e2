/*
 * Builds the site's schema.org description from the website's origin and the owner's settings.
 */
import { appOrigins } from '#platform/app-origins.ts'
import { socialPage, sourceRepository, supportAddress } from './site-settings.ts'

/** What search engines read of the site and of who runs it. */
export function siteStructuredData() {
  const { website } = appOrigins
  // Used twice, so that the site's publisher points to the organization below. Settings that
  // aren't set are filtered out of sameAs, which is then an empty list if both are missing.
  const organization = `${website}/#organization`
  return {
    '@context': 'https://schema.org',
    '@graph': [
      {
        '@type': 'WebSite',
        '@id': `${website}/#website`,
        name: 'Coinreckoner',
        url: `${website}/`,
        publisher: { '@id': organization },
      },
      {
        '@type': 'Organization',
        '@id': organization,
        name: 'Coinreckoner',
        url: `${website}/`,
        logo: `${website}/brand/kobold-icon-circle-512.png`,
        email: supportAddress,
        sameAs: [sourceRepository, socialPage].filter(Boolean),
      },
    ],
  }
}
