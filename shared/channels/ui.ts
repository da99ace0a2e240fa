export interface UiEvents {
  // Pages show a new zoom only on this event.
  'ui:zoom-changed': { factor: number }
}
