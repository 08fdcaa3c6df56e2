import { type ComponentType, Suspense, useEffect, useEffectEvent, useState } from 'react'
import { awaitOpening } from '#platform/one-press.ts'
import { latePart } from '../lazy-part.tsx'

type Closable<Props> = Props & { onClose: () => void }

/**
 * A dialog that loads when it is first opened. Until then the pressed button shows that it comes, or `Meanwhile` stands
 * in its place; whoever presses for another one gets only that. With React's `lazy`, two would lie on each other, and
 * each would be kept back for 300 ms, however soon it has loaded.
 */
export function dialogOnPress<Props extends object>(
  load: () => Promise<ComponentType<Closable<Props>>>,
  Meanwhile?: ComponentType<Closable<Props>>,
): ComponentType<Closable<Props>> {
  let loaded: ComponentType<Closable<Props>> | undefined
  return function DialogOnPress(props) {
    const [Dialog, setDialog] = useState(() => loaded)
    const open = useEffectEvent(() => {
      const arrive = awaitOpening(() => props.onClose())
      if (Dialog) arrive()
      else
        void load()
          .then((part) => {
            loaded = part
            setDialog(() => part)
          })
          .catch((fault: Error) => setDialog(() => latePart(fault, load)))
          .finally(arrive)
      return arrive
    })
    useEffect(() => open(), [])
    if (Dialog)
      return (
        <Suspense>
          <Dialog {...props} />
        </Suspense>
      )
    return Meanwhile && <Meanwhile {...props} />
  }
}
