import { personalLog } from '@/core/store/personalLog.ts'
import { emptyLog, type AnswerLog } from './answerLog.ts'
import { keptFiles } from './keptFiles.ts'

const filesOf = ({ waiting, held, refused }: AnswerLog) =>
  [...waiting, ...held, ...refused].flatMap(({ files = [] }) => files)

/** The answers of whoever is signed in that the server doesn't have yet. */
export const deviceLog = personalLog('checklistAnswers', emptyLog, {
  opened: log => keptFiles.sweep(filesOf(log)),
  changed(log, former) {
    const needed = filesOf(log).map(({ key }) => key)
    return keptFiles.remove(filesOf(former).filter(({ key }) => !needed.includes(key)))
  },
})
