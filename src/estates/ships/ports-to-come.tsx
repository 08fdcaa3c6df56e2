import { TextLink } from '#shell/links/text-link.tsx'

/** Stands below an empty list of ports, for the DM: ports are places of the campaign. */
export function PortsToCome() {
  return (
    <p className="small">
      There is no port to choose yet. Create one as a{' '}
      <TextLink href="/market#market-locations">town or area in the Market</TextLink>.
    </p>
  )
}
