import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { createRoot } from 'react-dom/client'
import { showFocus } from '../show-focus.ts'
import { SpecimenPage } from './specimen-page.tsx'

/*
 * Every control in every look, on the board and on paper: `npm run dev`, then /src/ui/specimen/. It is no part of the
 * product.
 */
const rootRoute = createRootRoute({ component: SpecimenPage })
const router = createRouter({ routeTree: rootRoute, history: createMemoryHistory() })
showFocus()
createRoot(document.getElementById('stage') ?? document.body).render(<RouterProvider router={router as never} />)
