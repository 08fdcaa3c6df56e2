import { RouterProvider } from '@tanstack/react-router'
import { createRoot } from 'react-dom/client'
import { createAppRouter } from './router.tsx'

const router = createAppRouter()

// The served shell's own indicator stays until the first screen is there. Waiting for it at the top level of this
// module would split it into dozens of requests.
void router.load().then(() => createRoot(document).render(<RouterProvider router={router} />))
