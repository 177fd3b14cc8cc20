import ICAL from "ical.js";

const central = `BEGIN:VTIMEZONE
TZID:Europe/Bratislava
BEGIN:DAYLIGHT
TZOFFSETFROM:+0100
TZOFFSETTO:+0200
DTSTART:19960331T020000
RRULE:FREQ=YEARLY;BYMONTH=3;BYDAY=-1SU
END:DAYLIGHT
BEGIN:STANDARD
TZOFFSETFROM:+0200
TZOFFSETTO:+0100
DTSTART:19961027T030000
RRULE:FREQ=YEARLY;BYMONTH=10;BYDAY=-1SU
END:STANDARD
END:VTIMEZONE`;

const names = [
  "Europe/Bratislava",
  "Europe/Prague",
  "Europe/Vienna",
  "Europe/Budapest",
  "Europe/Warsaw",
  "Europe/Berlin",
  "CET",
  "Central Europe Standard Time",
  "Central European Standard Time",
  "W. Europe Standard Time",
  "Romance Standard Time",
];

/** Many programs only name the zone of their times. Without this it would be the zone of the server's machine. */
export function knowCentralEurope(): void {
  const zone = new ICAL.Timezone(new ICAL.Component(ICAL.parse(central)));
  for (const name of names) ICAL.TimezoneService.register(zone, name);
}
