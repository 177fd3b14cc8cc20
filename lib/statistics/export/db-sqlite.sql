-- Beside what `olva2sqlite.sql` makes: for tables that every export with a table map has.

DROP VIEW IF EXISTS _r_vd;
CREATE VIEW _r_vd AS
SELECT r.id_ AS r_, vd.*
FROM r JOIN vd ON vd.id_ = (SELECT max(id_) FROM vd WHERE vd.r_ = r.r_ AND vd."order" < r."order");

DROP VIEW IF EXISTS _pp_vd;
CREATE VIEW _pp_vd AS
SELECT pp.id_ AS r_, vd.*
FROM pp JOIN vd ON vd.id_ = (SELECT max(id_) FROM vd WHERE vd.r_ = pp.r_ AND vd."order" < pp."order");
