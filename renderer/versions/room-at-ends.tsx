// A long list of which only a part is drawn has no padding of its own.
export const ROOM_AT_ENDS = { Header: Room, Footer: Room }

function Room() {
  return <div className="h-2" />
}
