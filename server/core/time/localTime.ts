export { dateOf, dayOf, formatDay, parseDay, weekdayOf, weekOf, type Day } from '../../../api/time/days.ts'
export { localTime, toUnixTime, type LocalTime } from '../../../api/time/localTime.ts'
