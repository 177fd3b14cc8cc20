-- What the overviews read beside the rows as they were stored. `sqlite-file.ts` explains the functions.

CREATE TABLE IF NOT EXISTS vd (id_, r_, "order", value_id_props_id);
CREATE TABLE IF NOT EXISTS vv (id_, r_, "order", value_id_props_id);

CREATE VIEW IF NOT EXISTS _pr AS
SELECT r.id_ AS r_, r.time AS rtime, r.billto AS rbillto, r.type AS rtype, r.owner AS rowner, r.ownerid AS rownerid, p.*
FROM _r r JOIN _p p ON p.id_ = r.p_;

-- A procedure belongs to the last diagnosis above it in its record.
DROP VIEW IF EXISTS _vv_vd;
CREATE VIEW _vv_vd AS
SELECT vv.id_ AS vv_, vd.*
FROM vv JOIN vd ON vd.id_ = (SELECT max(id_) FROM vd WHERE vd.r_ = vv.r_ AND vd."order" < vv."order");

DROP VIEW IF EXISTS _lv_b;
CREATE VIEW _lv_b AS
SELECT lv.id_ AS lv_, b.id_ AS blv_
FROM lv JOIN "b-lv" b ON b.id_ = (SELECT max(id_) FROM "b-lv" WHERE r_ = lv.r_ AND "order" < lv."order");

DROP TABLE IF EXISTS _pinfo;
CREATE TABLE _pinfo AS
WITH zaznamy AS (SELECT p_, count(*) AS pocet, min(time) AS prvy, max(time) AS posledny FROM _r GROUP BY p_)
SELECT p.id_ AS p_, vek(den(p.birthdate), dnes()) AS vek, coalesce(z.pocet, 0) AS hr_pocet,
  z.prvy AS hr_prvy, z.posledny AS hr_posledny
FROM _p p LEFT JOIN zaznamy z ON z.p_ = p.id_;
CREATE INDEX IDX_pinfo_p ON _pinfo (p_);

CREATE TABLE IF NOT EXISTS kp (r_, value_date_props_propvalue);
CREATE TABLE IF NOT EXISTS xkp (r_, value_date_props_propvalue);
CREATE TABLE IF NOT EXISTS oc (r_, value_id_props_id, value_id_value, value_datum_props_propvalue);
CREATE TABLE IF NOT EXISTS td (
  r_, value_id_props_id, value_from_props_propvalue, value_to_props_propvalue
);
CREATE TABLE IF NOT EXISTS xtd (r_, value_id_props_id, value_from_props_propvalue, value_from_props);

-- One that ends and begins on the same day goes on.
DROP TABLE IF EXISTS _kapitovany;
CREATE TABLE _kapitovany AS
WITH udalosti AS (
    SELECT r.p_, r.time, kp.value_date_props_propvalue, 1 AS zaciatok FROM kp JOIN _r r ON r.id_ = kp.r_
    UNION
    SELECT r.p_, r.time, xkp.value_date_props_propvalue, 0 FROM xkp JOIN _r r ON r.id_ = xkp.r_
  ),
  datovane AS (SELECT *, coalesce(nullif(value_date_props_propvalue, ''), time) AS odo_dna FROM udalosti),
  poradie AS (
    SELECT *, row_number() OVER (PARTITION BY p_ ORDER BY den(odo_dna) DESC, zaciatok DESC, odo_dna DESC) AS miesto
    FROM datovane
  )
SELECT p_, time, value_date_props_propvalue, odo_dna FROM poradie WHERE miesto = 1 AND zaciatok;
CREATE INDEX IDX_kapitovany_p ON _kapitovany (p_);

-- Beside a `max` the other columns are those of its row.
DROP TABLE IF EXISTS _pvv;
CREATE TABLE _pvv AS
SELECT r.p_, vv.id_, vv.value_id_props_id AS kod, max(r.time) AS naposledy, count(*) AS celkovy_pocet
FROM vv JOIN _r r ON r.id_ = vv.r_
WHERE vv.value_id_props_id <> ''
GROUP BY r.p_, vv.value_id_props_id;
CREATE INDEX IDX_pvv_p ON _pvv (p_);
CREATE INDEX IDX_pvv_1 ON _pvv (kod);
CREATE INDEX IDX_pvv_time ON _pvv (naposledy);

DROP TABLE IF EXISTS _poc;
CREATE TABLE _poc AS
SELECT r.p_, oc.value_id_props_id AS ockovanieKod, oc.value_id_value AS ockovanieNazov,
  max(coalesce(nullif(oc.value_datum_props_propvalue, ''), r.time)) AS kedy
FROM oc JOIN _r r ON r.id_ = oc.r_
GROUP BY r.p_, oc.value_id_props_id, oc.value_id_value;

-- `plati`: 1 valid, 0 no longer, 2 known from visits only. Who changes his insurer has a diagnosis cancelled and entered
-- anew, with the day on which it was found years ago: what was written last counts, unless it ends later.
DROP TABLE IF EXISTS _ptd;
CREATE TABLE _ptd AS
WITH udalosti AS (
    SELECT r.p_, r.time, td.value_id_props_id AS dg, coalesce(td.value_to_props_propvalue, '') = '' AS plati,
      coalesce(nullif(td.value_to_props_propvalue, ''), nullif(td.value_from_props_propvalue, ''), r.time) AS odo_dna
    FROM td JOIN _r r ON r.id_ = td.r_
    UNION
    SELECT r.p_, r.time, xtd.value_id_props_id, 0, coalesce(nullif(xtd.value_from_props, ''), r.time)
    FROM xtd JOIN _r r ON r.id_ = xtd.r_
  ),
  poradie AS (
    SELECT *, row_number() OVER (PARTITION BY p_, dg ORDER BY max(odo_dna, time) DESC, plati DESC) AS miesto FROM udalosti
  )
SELECT p_, dg, plati, odo_dna FROM poradie WHERE miesto = 1;
-- Whose high blood pressure ended has it again when later visits say so.
INSERT INTO _ptd
WITH trvale AS (
    SELECT p_, max(plati) AS plati, max(den(odo_dna)) AS naposledy
    FROM _ptd
    WHERE substr(dg, 1, 3) IN ('I10', 'I11')
    GROUP BY p_
  )
SELECT r.p_, vd.value_id_props_id, 2, max(r.time)
FROM vd JOIN _r r ON r.id_ = vd.r_ LEFT JOIN trvale t ON t.p_ = r.p_
WHERE substr(vd.value_id_props_id, 1, 3) IN ('I10', 'I11')
  AND (t.p_ IS NULL OR (NOT t.plati AND den(r.time) > t.naposledy))
GROUP BY r.p_, vd.value_id_props_id;
CREATE INDEX IDX_ptd_p ON _ptd (p_);
CREATE INDEX IDX_ptd_1 ON _ptd (dg, plati, odo_dna);
