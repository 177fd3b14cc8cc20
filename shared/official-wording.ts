/** Wording of official forms that the record editor shows as a hint and the printed form bears. */

export const WORK_CATEGORIES =
  "§ 31 ods. 1 až 5 zákona č. 355/2007 Z. z. o ochrane, podpore a rozvoji verejného zdravia a o zmene a doplnení niektorých zákonov v znení neskorších predpisov.";

export const NO_SPACE =
  'Pri nedostatku miesta uveďte tieto slová : "pozri príloha" a pokračujte na osobitnom liste.';

export const DRIVER_GROUPS = [
  "Žiadatelia o udelenie vodičského oprávnenia skupiny AM, A1, A2, A, B1, B, BE a T a držitelia vodičského oprávnenia skupiny AM, A1, A2, A, B1, B, BE a T patria do skupiny 1.",
  "Žiadatelia o udelenie vodičského oprávnenia skupiny C1, C1E, C, CE, D1, D1E, D a DE a držitelia vodičského oprávnenia skupiny C1, C1E, C, CE, D1, D1E, D a DE patria do skupiny 2.",
] as const;
