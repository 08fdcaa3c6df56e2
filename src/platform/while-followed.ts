type Subscribe = (listener: () => void) => () => void

/** The same subscription, behind which something is followed: from the first listener on, until the last one leaves. */
export function whileFollowed(subscribe: Subscribe, follow: () => () => void): Subscribe {
  let listeners = 0
  let stopFollowing = () => {}
  return (listener) => {
    const leave = subscribe(listener)
    listeners += 1
    if (listeners === 1) stopFollowing = follow()
    return () => {
      leave()
      listeners -= 1
      if (listeners === 0) stopFollowing()
    }
  }
}
