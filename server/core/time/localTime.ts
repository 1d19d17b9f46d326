export {
  dateOf,
  dayOf,
  parseDay as readDay,
  weekdayOf,
  weekOf,
  formatDay as writeDay,
  type Day,
} from '../../../api/time/days.ts'
export { localTime, toUnixTime as momentOf, type LocalTime } from '../../../api/time/localTime.ts'
