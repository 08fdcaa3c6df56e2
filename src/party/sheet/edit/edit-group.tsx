import { type ReactNode, useId } from 'react'

interface EditGroupProps {
  title: string
  children: ReactNode
}

/** Fields that belong together, ruled off under their name. */
export function EditGroup({ title, children }: EditGroupProps) {
  const id = useId()
  return (
    <section className="edit-group" aria-labelledby={id}>
      <h3 className="caps" id={id}>
        {title}
      </h3>
      {children}
    </section>
  )
}
