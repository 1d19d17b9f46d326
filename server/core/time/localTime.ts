export { dateOf, dayOf, readDay, weekdayOf, weekOf, writeDay, type Day } from '../../../api/time/days.ts'
export { localTime, momentOf, type LocalTime } from '../../../api/time/localTime.ts'
