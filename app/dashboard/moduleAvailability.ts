import { analyticsAccess } from '@/analytics/analyticsAccess.ts'
import { currentGlobals } from '@/core/org/quorlGlobals.ts'
import { quorls } from '@/core/org/quorls.ts'
import { rights } from '@/core/org/rights.ts'
import { user } from '@/core/session/user.ts'
import { accessibleProducts, type DashboardAccess } from '@api/dashboard/moduleTypes.ts'
import type { BoardRights } from '@api/dashboard/modulePositions.ts'

const currentHotel = () => quorls.get()?.[currentGlobals.value?.ID ?? '']

/** Returns the products, tools and metrics that determine which dashboard modules are offered in the current hotel. */
export function moduleAvailability(): DashboardAccess {
  const { products = [], tmTools = [], users = {} } = currentHotel() ?? {}
  const states = users[user.get()?.ID ?? '']?.states ?? []
  return { products: accessibleProducts(products, tmTools, states), tmTools, analyticsTools: analyticsAccess.tools() }
}

export function boardRights(): BoardRights {
  const may = (action: string) => rights.hasAccess(currentGlobals.value?.ID ?? '', 'dashboard', action)
  return { userID: user.get()?.ID ?? '', edit: may('edit'), editPreset: may('editPreset') }
}

/**
 * Returns the user's permissions and the products in the current hotel as text, to detect changes. Undefined until
 * loaded.
 */
export function serializedAccess(): string | undefined {
  const granted = rights.of(currentGlobals.value?.ID ?? '')
  return granted && JSON.stringify([granted, currentHotel()?.products])
}
