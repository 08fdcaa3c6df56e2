interface PropertyDetailsProps {
  /** Shows only this property, as beside a map. */
  propertyId?: string
}

/** What is owned, and what its viewer may do with it. */
export function PropertyDetails({ propertyId }: PropertyDetailsProps) {
  return (
    <section id="campaign-operations">
      {!propertyId && (
        <h2 id="owned-properties" className="heading">
          Owned properties
        </h2>
      )}
    </section>
  )
}
