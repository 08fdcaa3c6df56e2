import { useRouter } from '@tanstack/react-router'
import { withReturnParam } from '../links/app-paths.ts'
import { useSplitView } from '../panes/split-view.ts'

/** Leads to a screen, in the pane where the user is. */
export function useGoTo(): (href: string) => void {
  const router = useRouter()
  const { primaryHref, secondaryHref, focused, navigatePane } = useSplitView()
  return (href) => {
    const current = (focused === 'secondary' && secondaryHref) || primaryHref
    const { pathname, search, hash } = withReturnParam(href, current)
    const target = pathname + search + hash
    const go = () => navigatePane(focused, target)
    // A screen starts what its address asks for when the address changes: the same once more needs one between.
    if (target === current && search) void router.navigate({ href: pathname, replace: true }).then(go)
    else go()
  }
}
