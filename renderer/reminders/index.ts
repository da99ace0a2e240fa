export { useEventNotifications } from './event-notifications'
