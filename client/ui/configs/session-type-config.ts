/** Icon and title of each kind of record, in the order in which menus list them. */
export const sessionTypeConfig: { readonly [type: string]: { icon: string; title: string } } = {
  "lab-results": { icon: "format_color_fill", title: "laboratórne výsledky" },
  examination: { icon: "hearing", title: "vyšetrenie" },
  check: { icon: "playlist_add_check", title: "kontrola" },
  appointment: { icon: "access_time", title: "objednanie" },
  medication: { icon: "settings_input_svideo", title: "medikácia" },
  reporting: { icon: "input", title: "reporting" },
  default: { icon: "comment", title: "poznámka" },
  "accounting-document": { icon: "assignment", title: "účtovný doklad" },
};
export default sessionTypeConfig;
