import type { DesignDoc } from "./types.ts";

/**
 * The fields by which documents are looked up, by model tag; the most selective ones first. `ref.` fields lie
 * inside the document's `ref`. Other fields work too, over all documents of the tag.
 */
export const lookups: { readonly [tag: string]: readonly string[] } = {
  patient: ["code", "rcClean", "lastName"],
  hr: ["patientId"],
  "hr-r": ["originHrId", "patientId"],
  "p-info": ["patientCode"],
  appo: ["ref.objId", "ref.extId", "ref.patientId"],
  month: ["month", "context"],
  doklad: ["ref.month", "ref.context"],
  sequence: ["pattern", "name", "pzsId"],
  account: ["username", "email"],
  "access-token": ["userId"],
  role: ["name"],
  "role-mapping": ["principalId"],
};

/** The design document and view behind `find`. */
export const lookupView = { design: "find", view: "byField" };

/** An appointment longer than this is listed under "long" instead of under each of its days. */
const LONGEST_DAYS = 400;

/**
 * Keys: [tag, field, value]; records by the instant of their `time`, appointments by each UTC day that they
 * touch. A document without any of them has the key [tag], so that every document stands under its tag.
 * Old JavaScript: remote servers and browsers run it too.
 */
const map = `function (doc) {
  var lookups = ${JSON.stringify(lookups)};
  var tag = typeof doc.loopbackModel === 'string' ? doc.loopbackModel : null;
  var fields = (tag !== null && lookups.hasOwnProperty(tag) && lookups[tag]) || [];
  var found = false;
  function put(field, value) {
    found = true;
    emit([tag, field, value], null);
  }
  for (var i = 0; i < fields.length; i++) {
    var inRef = fields[i].indexOf('ref.') === 0;
    var holder = inRef ? doc.ref : doc;
    var value = holder && holder[inRef ? fields[i].slice(4) : fields[i]];
    if (value !== undefined && value !== null && typeof value !== 'object') put(fields[i], value);
  }
  if (tag === 'hr') {
    var time = Date.parse(doc.time);
    if (!isNaN(time)) put('time', new Date(time).toISOString());
  }
  if (tag === 'appo') {
    var start = Date.parse(doc.start);
    var end = Date.parse(doc.end);
    if (!isNaN(start)) {
      if (isNaN(end) || end < start) end = start;
      var day = Math.floor(start / 86400000);
      var last = Math.floor(end / 86400000);
      if (last - day > ${LONGEST_DAYS}) put('day', 'long');
      else for (; day <= last; day++) put('day', day);
    }
  }
  if (!found) emit([tag], null);
}`;

export const lookupDesign: DesignDoc = { views: { [lookupView.view]: { map } } };
