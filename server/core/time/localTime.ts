export { dateOf, dayOf, readDay, weekdayOf, weekOf, writeDay, type Day } from '../../../api/days.ts'
export { localTime, momentOf, type LocalTime } from '../../../api/localTime.ts'
