import { AppLink } from '#shell/links/app-link.tsx'

/** Stands below an empty list of ports, for the DM: ports are places of the campaign. */
export function PortsToCome() {
  return (
    <p className="small">
      There is no port to choose yet. Create one as a{' '}
      <AppLink href="/market#market-locations" className="link">
        town or area in the Market
      </AppLink>
      .
    </p>
  )
}
