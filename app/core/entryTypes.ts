import { quorls, type TmTool } from './quorls.ts'

/** The lists of the app, with every word under which the server, stored settings and links name them. */
const areas: { route: string; words: string[] }[] = [
  { route: '/home', words: ['home'] },
  { route: '/handovers', words: ['handover', 'handovers'] },
  { route: '/news', words: ['news'] },
  {
    route: '/tasks',
    words: [
      ...['task', 'task2', 'tasks', 'tasks2', 'TASK', 'taskEvent', 'todo', 'TODO', 'todoEvent'],
      ...['WALK', 'walk', 'walkthrough', 'INSPECTION', 'inspection'],
    ],
  },
  { route: '/repair', words: ['repair', 'repairs', 'REPAIR', 'repairTool', 'repairEvent'] },
  { route: '/guest', words: ['GUEST', 'guestEvent', 'guest', 'guests', 'guestRequest', 'guestRequests'] },
  { route: '/ideas', words: ['idea', 'ideas'] },
  { route: '/handbooks', words: ['handbook', 'handbooks', 'article', 'articles'] },
  {
    route: '/calendar',
    words: [
      ...['calendar', 'calendars', 'calendar2', 'calendarItem', 'calendarEntry', 'calendarEvent'],
      ...['CALENDAR', 'event'],
    ],
  },
  { route: '/housekeeping', words: ['housekeeping'] },
]

function findTool(matches: (tool: TmTool) => boolean): TmTool | undefined {
  return Object.values(quorls.getTmTools() ?? {}).findLast(matches)
}

/** The list screen of an area, named by any of its words or by a task tool; the home screen for an unknown word. */
export function getAreaURL(word: string): string {
  const area = areas.find(one => one.words.includes(word))
  if (area) return area.route
  const tool = findTool(one => one.v2_tasks_type === word || one.key === word)
  return tool ? `/tmTool/${tool.key}` : '/home'
}
