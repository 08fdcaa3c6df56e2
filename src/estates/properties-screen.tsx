import { PropertyDetails } from './owned/property-details.tsx'
import { PropertyMarketplace } from './register/property-marketplace.tsx'

/** Houses and land: what is for sale, and below it what is owned. */
export function PropertiesScreen() {
  return (
    <>
      <PropertyMarketplace />
      <PropertyDetails />
    </>
  )
}
