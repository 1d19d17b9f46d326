import { events } from '@/core/events.ts'
import { eachMinute } from '@/core/notices/staysFresh.ts'

/** Those of whole days take longer to make, and to change, than those that tell how things stand now. */
const pause = 15

/** Reads figures again while somebody could see them, so that all of a page tell of the same moment. */
export function followFigures(reload: () => unknown, areOfNow = () => false) {
  events.on('resumeApp', () => void reload())
  let minutes = 0
  eachMinute(() => (areOfNow() || ++minutes % pause === 0) && reload())
}
