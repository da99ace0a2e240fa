import { Calendar, type EventInput } from '@fullcalendar/core'
import dayGridPlugin from '@fullcalendar/daygrid'

// A month with nothing but the library's grid. Runs in the browser.

let grid: Calendar | null = null

export const bareCalendar = {
  open(month: string): void {
    const frame = document.body.appendChild(document.createElement('div'))
    // As large as in the program.
    Object.assign(frame.style, { width: '1080px', height: '700px' })
    grid = new Calendar(frame, {
      plugins: [dayGridPlugin],
      initialDate: month,
      firstDay: 1,
      height: '100%',
      dayMaxEvents: true,
      headerToolbar: false,
    })
    grid.render()
  },
  // Answers how long it took until they were painted.
  async show(events: EventInput[]): Promise<number> {
    grid?.removeAllEvents()
    await painted()
    const start = performance.now()
    grid?.addEventSource(events)
    await painted()
    return performance.now() - start
  },
}

function painted(): Promise<void> {
  return new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))
}

Object.assign(window, { bareCalendar })
