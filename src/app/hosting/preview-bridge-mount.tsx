import { useRouter } from '@tanstack/react-router'
import { useEffect } from 'react'

/** Starts the bridge to a framing editor; a page that isn't framed doesn't even load it. */
export function PreviewBridgeMount() {
  const router = useRouter()
  useEffect(() => {
    if (window.parent === window) return undefined
    let stop: (() => void) | undefined
    let isMounted = true
    const start = async () => {
      const { previewBridge } = await import('./preview-bridge.ts')
      if (!isMounted) return
      stop = previewBridge({
        navigate: (path) => router.history.push(path),
        getRoutePaths: () => Object.keys(router.routesByPath),
      })
    }
    void start()
    return () => {
      isMounted = false
      stop?.()
    }
  }, [router])
  return null
}
