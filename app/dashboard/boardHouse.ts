import { figures } from '@/analytics/openFigures.ts'
import { currentGlobals } from '@/core/house/quorlGlobals.ts'
import { quorls } from '@/core/house/quorls.ts'
import { rights } from '@/core/house/rights.ts'
import { user } from '@/core/session/user.ts'
import { openProducts, type BoardHouse } from '@api/dashboard/moduleTypes.ts'
import type { BoardRights } from '@api/dashboard/places.ts'

const ownHotel = () => quorls.get()?.[currentGlobals.value?.ID ?? '']

/** What decides which modules are offered here. */
export function boardHouse(): BoardHouse {
  const { products = [], tmTools = [], users = {} } = ownHotel() ?? {}
  const states = users[user.get()?.ID ?? '']?.states ?? []
  return { products: openProducts(products, tmTools, states), tmTools, figures: figures.tools() }
}

export function boardRights(): BoardRights {
  const may = (action: string) => rights.hasAccess(currentGlobals.value?.ID ?? '', 'dashboard', action)
  return { userID: user.get()?.ID ?? '', edit: may('edit'), editPreset: may('editPreset') }
}

/** All that is granted to her where she works, to tell when that changes; nothing until it is known. */
export function grantedHere(): string | undefined {
  const granted = rights.of(currentGlobals.value?.ID ?? '')
  return granted && JSON.stringify([granted, ownHotel()?.products])
}
